#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class SpellStatus : uint8_t { Pause, Notice, Running, Effect, Finish };
ENUM_NAMES(SpellStatus, Pause, Notice, Running, Effect, Finish)

struct SpellParam {
    int32_t EffectTimes = 0; // effect phases left
    EntityHandle Target;
    FixedVector3 Direction;
    FixedVector3 Position;
    FixedVector3 TargetPos;
    RECORD(SpellParam, 673, EffectTimes, Target, Direction, Position, TargetPos)
};

struct SpellObj {
    SpellStatus Status{};
    int32_t InstId = 0; // instance id from the NPC's EffectContainer
    int32_t SpellId = 0;
    int32_t StatusFrame = 0; // half ticks left in the current phase: both NPC systems count it down
    FixedVector3 Direction;
    FixedVector3 Position;
    SpellParam Param;
    RECORD(SpellObj, 677, Status, InstId, SpellId, StatusFrame, Direction, Position, Param)
};

// Active spells of an elite NPC.
struct SpellInfo {
    int32_t Count = 0; // used slots, counted from index 0; a finished spell is swapped with the last one
    std::array<SpellObj, 8> SpellObjs{};
    RECORD(SpellInfo, 683, Count, SpellObjs)

    bool IsWithinLimits() const { return size_t(Count) <= SpellObjs.size(); }
};

} // namespace sim
