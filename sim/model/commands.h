#pragma once
#include <memory>
#include <string>
#include <vector>

#include "lockstep/frame/command.h"
#include "lockstep/math/vector.h"
#include "sim/model/enums.h"

// The discrete actions of players. Each travels under its number with its fields in the order in which they stand here.
namespace sim {

using namespace lockstep;

struct CommandAttack : CommandOf<CommandAttack, 4> {
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandDiscardProp : CommandOf<CommandDiscardProp, 5> {
    int32_t PropId = 0;
    int32_t Val = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandGameEvent : CommandOf<CommandGameEvent, 6> {
    std::string KeyName; // of a state-graph game event
    void Serialize(BitPacker& stream) override;
};
struct CommandMark : CommandOf<CommandMark, 7> {
    FixedVector3 Point;
    bool IsDelete = false;
    void Serialize(BitPacker& stream) override;
};
struct CommandCue : CommandOf<CommandCue, 8> {
    int32_t Type = 0; // 0 help, 1 warning, 2 resource
    void Serialize(BitPacker& stream) override;
};
struct CommandPickProp : CommandOf<CommandPickProp, 9> {
    int32_t NodeId = 0;
    int32_t InstId = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandReload : CommandOf<CommandReload, 10> {
    void Serialize(BitPacker& stream) override;
};
struct CommandReplenishBlood : CommandOf<CommandReplenishBlood, 11> {
    void Serialize(BitPacker& stream) override;
};
struct CommandSpell : CommandOf<CommandSpell, 12> {
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandSwitch : CommandOf<CommandSwitch, 13> {
    int32_t Index = 0; // weapon slot; -1 repeats the cached switch
    void Serialize(BitPacker& stream) override;
};
struct CommandTac : CommandOf<CommandTac, 14> {
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandSearchPath : CommandOf<CommandSearchPath, 15> {
    FixedVector3 Position;
    void Serialize(BitPacker& stream) override;
};

// A fan of rays that a training agent asks for.
struct RaycastInput {
    FixedNum RayForward;
    FixedNum RayHeight;
    FixedNum RayLength;
    std::vector<FixedNum> RayAngles;
    void Serialize(BitPacker& stream);
    int OutputSize() const { return int(RayAngles.size()) * 2; } // result values
};
struct CommandRaycast : CommandOf<CommandRaycast, 16> {
    std::vector<RaycastInput> RaycastInputList;
    void Serialize(BitPacker& stream) override;
};

// Questions to the perception.
struct CommandEnvEntity : CommandOf<CommandEnvEntity, 17> {
    int32_t Range = 0;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandEnvProp : CommandOf<CommandEnvProp, 18> {
    int32_t Range = 0;
    sim::PropBoxState PropBoxState{};
    sim::ECollectPropType ECollectPropType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandEnvWidget : CommandOf<CommandEnvWidget, 19> {
    int32_t Range = 0;
    sim::EnvWidgetType EnvWidgetType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandFovObstacle : CommandOf<CommandFovObstacle, 20> {
    FixedNum Range;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    void Serialize(BitPacker& stream) override;
};
// One of those four questions, asked for another entity.
struct CommandAIControl : CommandOf<CommandAIControl, 3> {
    uint64_t EntityHandleRaw = 0;
    uint8_t ControlType =
        0; // says what Command is: 0 CommandFovObstacle, 1 EnvEntity, 2 EnvProp, 3 EnvWidget; else none
    std::unique_ptr<CommandBase> Command;

    CommandAIControl() = default;
    CommandAIControl(const CommandAIControl& other);
    void Serialize(BitPacker& stream) override;
};

struct CommandEntityInstantiated : CommandOf<CommandEntityInstantiated, 21> {
    void Serialize(BitPacker& stream) override;
};
struct CommandRebirth : CommandOf<CommandRebirth, 22> {
    void Serialize(BitPacker& stream) override;
};
struct CommandSurrender : CommandOf<CommandSurrender, 23> {
    void Serialize(BitPacker& stream) override;
};
struct CommandMsg : CommandOf<CommandMsg, 24> {
    int32_t Type = 0;
    int32_t Value = 0;
    std::string Msg;
    void Serialize(BitPacker& stream) override;
};

// Set-up of a match.
struct CommandMatchEnd : CommandOf<CommandMatchEnd, 25> {
    void Serialize(BitPacker& stream) override;
};
struct CommandSyncPlayers : CommandOf<CommandSyncPlayers, 26> {
    int64_t TimeStamp = 0;
    std::string Data; // the match's player list, encoded
    void Serialize(BitPacker& stream) override;
};
struct CommandChallengeTipClick : CommandOf<CommandChallengeTipClick, 27> {
    int32_t TextKey = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandLoadFinish : CommandOf<CommandLoadFinish, 28> {
    void Serialize(BitPacker& stream) override;
};
struct CommandTest : CommandOf<CommandTest, 29> {
    std::string Data;
    std::string Data1;
    void Serialize(BitPacker& stream) override;
};

// A shape that a training agent asks for. No session lists the command, so it never travels.
struct OverlapInput {
    FixedNum Forward;
    FixedNum Height;
    FixedNum Radius;
    FixedNum Range;
    OverlapType Type{};
    void Serialize(BitPacker& stream);
};
struct CommandOverlap : CommandOf<CommandOverlap, 30> {
    std::vector<OverlapInput> OverlapInputList;
    void Serialize(BitPacker& stream) override;
};

namespace CommandFactorySetup {
// Adds the game's commands behind the framework's own two. The order gives them their numbers.
void AddCommandFactoriesUser(CommandFactories& factories);
} // namespace CommandFactorySetup

} // namespace sim
