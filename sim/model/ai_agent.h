#pragma once
#include <string>

#include "common/enum_names.h"
#include "sim/model/ai_values.h"
#include "sim/model/bot_type.h"
#include "sim/model/combat_state.h"
#include "sim/model/input.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace lockstep {
class CommandBase;
}
namespace sim {

enum class AICommandType : uint8_t {
    None,
    Attack,
    Spell,
    PickProp,
    ReplenishBlood,
    Reload,
    Switch,
    GameEvent,
    TacticalPropUse
};
ENUM_NAMES(AICommandType, None, Attack, Spell, PickProp, ReplenishBlood, Reload, Switch, GameEvent, TacticalPropUse)
enum class AIEvent : uint8_t { None = 0, PreAttack = 1, Attack = 2, Spell = 4, RemoveEntity = 128 };
ENUM_NAMES(AIEvent, None, PreAttack, Attack, Spell, RemoveEntity)
enum class GameEventType : uint8_t { CancelPeculiarState = 1 };
ENUM_NAMES(GameEventType, CancelPeculiarState)

// State that the bot AI keeps on a character or NPC. All of it rolls back, so bots act alike on every peer.

// Progress of a running AI function.
struct AIContext {
    int32_t ActionFrame = 0; // ticks until the next step may run
    int32_t ActionIndex = 0;
    RECORD(AIContext, 1277, ActionFrame, ActionIndex)
};

// Sampled positions to attack from. FixedVector3::MaxValue() marks a point as not set.
struct AICalcAttackPosNode {
    FixedVector3 EnemyPos;  // enemy position that the samples were taken for
    FixedVector3 SampleEnd; // last but one waypoint of the path at the time of sampling
    FixedVector3 SamplePos;
    FixedVector3 SampleStart; // last waypoint of the path at the time of sampling
    RECORD(AICalcAttackPosNode, 1289, EnemyPos, SampleEnd, SamplePos, SampleStart)
};

// State of AI functions for one bot, keyed by the function's asset id. PropNodes and Samples are allocated on first
// use.
struct AIFrameControlNode {
    FrameDictionaryRef<int64_t, int32_t> Delay;     // tick from which a delayed check may pass again
    FrameDictionaryRef<int64_t, int32_t> Interval;  // tick from which a periodic check may pass again
    FrameDictionaryRef<int64_t, int32_t> PropNodes; // id of the prop node that a search found last
    FrameDictionaryRef<int64_t, AICalcAttackPosNode> Samples;
    RECORD(AIFrameControlNode, 1279, Delay, Interval, PropNodes, Samples)
};

struct AIInfo {
    CombatState CurState{};
    CombatState LastState{};
    int32_t Level = 0;    // row of the AI level table
    int32_t Response = 0; // ticks until a new goal may be chosen
    FixedNum Precision;
    RECORD(AIInfo, 1283, CurState, LastState, Level, Response, Precision)
};

// The discrete action that a bot takes in this tick, read like a player's command.
struct AICommand {
    AICommandType Type{};
    AIDynamicValue Value1;
    AIDynamicValue Value2;
    AIDynamicValue Value3;
    RECORD(AICommand, 181, Type, Value1, Value2, Value3)

    static AICommand CreateAICommandAttack(FixedVector2 direction);
    static AICommand CreateAICommandSpell(FixedVector2 direction);
    static AICommand CreateAICommandPickProp(int32_t nodeId, int32_t instId);
    static AICommand CreateAICommandReplenishBlood();
    static AICommand CreateAICommandReload();
    static AICommand CreateAICommandSwitch(int32_t index);
    static AICommand CreateAICommandGameEvent(GameEventType type);
    static AICommand CreateAICommandTacticalPropUse(FixedVector2 direction);
    const CommandBase* GetAICommand(PlayerSlot player) const; // the equivalent player command; null: none
    std::string TypeToString() const;
    std::string ToString() const;
};

struct IgnoreInfo {
    int32_t IgnoreCheck = 0; // ticks left in which the range and sight tests for the target are skipped
    int32_t Valid = 0;       // Entity can't be chosen as a target until this tick
    EntityHandle Entity;
    RECORD(IgnoreInfo, 1291, IgnoreCheck, Valid, Entity)
};

// The target that a bot pursues.
struct PursuitInfo {
    int32_t AimFrame = 0;       // ticks left to aim
    int32_t AttackInterval = 0; // ticks until the next attack
    int32_t Durability = 0;     // remaining persistence; 0: the bot gives up the target
    int32_t LockAtkDir = 0;     // ticks left in which the aim direction is locked
    int32_t MoveFrame = 0;      // ticks until Position changes
    int32_t SampleFrame = 0;    // ticks until positions are sampled again
    EntityHandle Attker;        // last attacker of the bot
    EntityHandle Target;
    FixedVector3 FovPosition; // where the target was last seen
    FixedVector3 Position;    // destination of the bot
    RECORD(PursuitInfo, 1297, AimFrame, AttackInterval, Durability, LockAtkDir, MoveFrame, SampleFrame, Attker, Target,
           FovPosition, Position)

    bool IsValid() const { return Target && Durability > 0; }
};

struct AIEnvInfo {
    sim::IgnoreInfo IgnoreInfo;
    sim::PursuitInfo PursuitInfo;
    RECORD(AIEnvInfo, 1301, IgnoreInfo, PursuitInfo)
};

// An event for the main-thread AI system, which clears it before handling it.
struct AIEventInfo {
    AIEvent Event{};
    EntityHandle Target;
    AIDynamicValue Value1;
    AIDynamicValue Value2;
    AIDynamicValue Value3;
    AIDynamicValue Value4;
    RECORD(AIEventInfo, 1303, Event, Target, Value1, Value2, Value3, Value4)
};

// A loot box that the bot drops. Its contents are drawn from the frame's random generator, so the main-thread AI system
// creates it.
struct AIFallingBox {
    int32_t Id = 0; // id in PropBoxConfig
    FixedVector3 Angles;
    FixedVector3 Point;
    RECORD(AIFallingBox, 1427, Id, Angles, Point)
};

struct AIAgent {
    AvatarAIType AIType{}; // what controls the character
    Bool32 EnableMove;
    FrameListRef<AIFallingBox> FallingBoxes; // boxes dropped in this tick
    sim::AIContext AIContext;
    AIFrameControlNode FrameControlNodeData;
    sim::AIInfo AIInfo;
    Input AIInput; // used in place of a player's input
    AICalcAttackPosNode CalcAttackPosNodeData;
    sim::AICommand AICommand;
    sim::AIEnvInfo AIEnvInfo;
    sim::AIEventInfo AIEventInfo;
    RECORD(AIAgent, 641, AIType, EnableMove, FallingBoxes, AIContext, FrameControlNodeData, AIInfo, AIInput,
           CalcAttackPosNodeData, AICommand, AIEnvInfo, AIEventInfo)

    // Each replaces the agent's pending command. Returns false if the entity has no agent.
    static bool SendAICommandAttack(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction);
    static bool SendAICommandSpell(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction);
    static bool SendAICommandPickProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId);
    static bool SendAICommandReplenishBlood(ThreadFrameView frame, EntityHandle entity);
    static bool SendAICommandReload(ThreadFrameView frame, EntityHandle entity);
    static bool SendAICommandSwitch(ThreadFrameView frame, EntityHandle entity, int32_t index);
    static bool SendAICommandGameEvent(ThreadFrameView frame, EntityHandle entity, GameEventType type);
    static bool SendAICommandTacticalPropUse(ThreadFrameView frame, EntityHandle entity, FixedVector2 direction);
};

} // namespace sim
