#pragma once
#include "sim/commands/raycast.h"
#include "sim/model/physics_query.h"

namespace sim {

struct OverlapInput {
    FixedNum Forward;
    FixedNum Height;
    FixedNum Radius;
    FixedNum Range;
    OverlapType Type{};
    RECORD(OverlapInput, 0, Forward, Height, Radius, Range, Type)

    void Serialize(BitPacker& stream) {
        int32_t type = int32_t(Type); // sent as 32 bits
        for (FixedNum* each : {&Forward, &Height, &Radius, &Range}) stream.Serialize(*each);
        stream.Serialize(type);
        Type = OverlapType(type);
    }
};

// Overlap sensors of a training agent. Sessions don't register this command, so it is never sent; its number is outside
// of their range.
struct CommandOverlap : PlayerCommand<CommandOverlap, 1003> {
    std::vector<OverlapInput> OverlapInputList;
    RECORD(CommandOverlap, ClassId, OverlapInputList)

    static const CommandOverlap* Check(Frame& frame, EntityHandle entity) {
        const CommandOverlap* command = MaySense(frame, entity) ? GetOfPlayer(frame, entity) : nullptr;
        return command && command->OverlapInputList.size() <= MaxSensors ? command : nullptr;
    }
};

} // namespace sim
