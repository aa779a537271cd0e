#pragma once
#include <memory>
#include <string>
#include <vector>

#include "lockstep/frame/command.h"
#include "lockstep/math/vector.h"
#include "sim/model/core.h"
#include "sim/model/enums.h"

// The discrete actions of players. Each travels under its number with its fields in the order in which they stand here.
namespace sim {

using namespace lockstep;

// Each command has a Check: whether a system takes it from an entity's player in this tick. The rules of phase, bans
// and combat state are its own. It hands the command back, valid for the tick, or does what the command asks.
#define COMMAND_CHECK(Class) static const Class* Check(Frame& frame, EntityHandle entity);
#define COMMAND_CHECK_IN_SLICE(Class) static const Class* Check(ThreadFrameView frame, EntityHandle entity);

// The last attack, switch or throw of the followed player, kept for the client to send again when it came too early. At
// most one of the three is kept; process-wide, outside the rolled-back frame.
template <class Command>
struct CachedCommand {
    static void SetEntity(EntityHandle entity); // the followed one
    static void CheckCache(Frame& frame, EntityHandle entity);
    static void SetCache(Frame& frame, const Command& command);
    static void InitCache();                                      // empties it
    static const Command* HasCache(Frame& frame, int32_t window); // null when older than that many ticks
};
void ResetCachedCommands(); // all of them, and whose they are

struct CommandAttack : CommandOf<CommandAttack, 4>, CachedCommand<CommandAttack> {
    COMMAND_CHECK(CommandAttack)
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandDiscardProp : CommandOf<CommandDiscardProp, 5> {
    COMMAND_CHECK(CommandDiscardProp)
    int32_t PropId = 0;
    int32_t Val = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandGameEvent : CommandOf<CommandGameEvent, 6> {
    static bool Check(Frame& frame, EntityHandle entity);
    std::string KeyName; // of a state-graph game event
    void Serialize(BitPacker& stream) override;
};
struct CommandMark : CommandOf<CommandMark, 7> {
    static void Check(Frame& frame, EntityHandle entity);
    FixedVector3 Point;
    bool IsDelete = false;
    void Serialize(BitPacker& stream) override;
};
struct CommandCue : CommandOf<CommandCue, 8> {
    static void Check(Frame& frame, EntityHandle entity);
    static int32_t GetTick(Frame& frame, EntityHandle entity, int32_t type); // since the last one; 0: it may cue again
    static bool CheckShowCue(Frame& frame, EntityHandle entity, int32_t type);
    int32_t Type = 0; // 0 help, 1 warning, 2 resource
    void Serialize(BitPacker& stream) override;
};
struct CommandPickProp : CommandOf<CommandPickProp, 9> {
    COMMAND_CHECK_IN_SLICE(CommandPickProp)
    int32_t NodeId = 0;
    int32_t InstId = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandReload : CommandOf<CommandReload, 10> {
    COMMAND_CHECK(CommandReload)
    void Serialize(BitPacker& stream) override;
};
struct CommandReplenishBlood : CommandOf<CommandReplenishBlood, 11> {
    COMMAND_CHECK(CommandReplenishBlood)
    void Serialize(BitPacker& stream) override;
};
struct CommandSpell : CommandOf<CommandSpell, 12> {
    COMMAND_CHECK(CommandSpell)
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandSwitch : CommandOf<CommandSwitch, 13>, CachedCommand<CommandSwitch> {
    COMMAND_CHECK(CommandSwitch)
    int32_t Index = 0; // weapon slot; -1 repeats the cached switch
    void Serialize(BitPacker& stream) override;
};
struct CommandTac : CommandOf<CommandTac, 14>, CachedCommand<CommandTac> {
    COMMAND_CHECK(CommandTac)
    FixedVector2 Direction;
    void Serialize(BitPacker& stream) override;
};
struct CommandSearchPath : CommandOf<CommandSearchPath, 15> {
    COMMAND_CHECK_IN_SLICE(CommandSearchPath)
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
    COMMAND_CHECK(CommandRaycast)
    std::vector<RaycastInput> RaycastInputList;
    void Serialize(BitPacker& stream) override;
};

// Questions to the perception.
struct CommandEnvEntity : CommandOf<CommandEnvEntity, 17> {
    COMMAND_CHECK_IN_SLICE(CommandEnvEntity)
    int32_t Range = 0;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandEnvProp : CommandOf<CommandEnvProp, 18> {
    COMMAND_CHECK_IN_SLICE(CommandEnvProp)
    int32_t Range = 0;
    sim::PropBoxState PropBoxState{};
    sim::ECollectPropType ECollectPropType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandEnvWidget : CommandOf<CommandEnvWidget, 19> {
    COMMAND_CHECK_IN_SLICE(CommandEnvWidget)
    int32_t Range = 0;
    sim::EnvWidgetType EnvWidgetType{};
    void Serialize(BitPacker& stream) override;
};
struct CommandFovObstacle : CommandOf<CommandFovObstacle, 20> {
    COMMAND_CHECK_IN_SLICE(CommandFovObstacle)
    FixedNum Range;
    sim::StealthType StealthType{};
    sim::PeculiarType PeculiarType{};
    void Serialize(BitPacker& stream) override;
};
// One of those four questions, asked for another entity.
struct CommandAIControl : CommandOf<CommandAIControl, 3> {
    COMMAND_CHECK_IN_SLICE(CommandAIControl)
    uint64_t EntityHandleRaw = 0;
    uint8_t ControlType =
        0; // says what Command is: 0 CommandFovObstacle, 1 EnvEntity, 2 EnvProp, 3 EnvWidget; else none
    std::unique_ptr<CommandBase> Command;

    CommandAIControl() = default;
    CommandAIControl(const CommandAIControl& other);
    void Serialize(BitPacker& stream) override;
};

struct CommandEntityInstantiated : CommandOf<CommandEntityInstantiated, 21> {
    static void Check(Frame& frame, EntityHandle entity);
    void Serialize(BitPacker& stream) override;
};
struct CommandRebirth : CommandOf<CommandRebirth, 22> {
    // True when the entity was revived.
    static bool Check(Frame& frame, EntityHandle entity);
    static bool Rebirth(Frame& frame, EntityHandle entity);
    static void RandomRebirth(Frame& frame, EntityHandle entity); // at a place that the scene's rule chooses
    void Serialize(BitPacker& stream) override;
};
struct CommandSurrender : CommandOf<CommandSurrender, 23> {
    static void Check(Frame& frame, EntityHandle entity);
    void Serialize(BitPacker& stream) override;
};
struct CommandMsg : CommandOf<CommandMsg, 24> {
    static void Check(Frame& frame, EntityHandle entity);
    int32_t Type = 0;
    int32_t Value = 0;
    std::string Msg;
    void Serialize(BitPacker& stream) override;
};

// Set-up of a match.
struct CommandMatchEnd : CommandOf<CommandMatchEnd, 25> {
    static void Check(Frame& frame);
    // Draws a level from pairs of level and weight.
    static int32_t GetBotLevel(Frame& frame, const std::vector<int32_t>* weights);
    void Serialize(BitPacker& stream) override;
};
struct CommandSyncPlayers : CommandOf<CommandSyncPlayers, 26> {
    static void Check(Frame& frame);
    static const CommandSyncPlayers* GetCommand(Frame& frame, PlayerSlot player); // null unless newer than the frame's
    int64_t TimeStamp = 0;
    std::string Data; // the match's player list, encoded
    void Serialize(BitPacker& stream) override;
};
struct CommandChallengeTipClick : CommandOf<CommandChallengeTipClick, 27> {
    static void Check(Frame& frame, EntityHandle entity);
    int32_t TextKey = 0;
    void Serialize(BitPacker& stream) override;
};
struct CommandLoadFinish : CommandOf<CommandLoadFinish, 28> {
    static void Check(Frame& frame, EntityHandle entity);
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
    COMMAND_CHECK(CommandOverlap)
    std::vector<OverlapInput> OverlapInputList;
    void Serialize(BitPacker& stream) override;
};

namespace CommandFactorySetup {
// Adds the game's commands behind the framework's own two. The order gives them their numbers.
void AddCommandFactoriesUser(CommandFactories& factories);
} // namespace CommandFactorySetup

} // namespace sim
