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

// What the bot AI keeps on a character or NPC. All of it rolls back, so bots do the same on every peer.

// Where the running step of an AI function stands.
struct AIContext {
    int32_t ActionFrame = 0; // ticks until the next step may run
    int32_t ActionIndex = 0;
    RECORD(AIContext, 1277, ActionFrame, ActionIndex)
};

// Samples for a place to attack from. FixedVector3::MaxValue() marks a point as not set.
struct AICalcAttackPosNode {
    FixedVector3 EnemyPos;  // what the samples are for
    FixedVector3 SampleEnd; // last but one waypoint of the path, when they were taken
    FixedVector3 SamplePos;
    FixedVector3 SampleStart; // last waypoint
    RECORD(AICalcAttackPosNode, 1289, EnemyPos, SampleEnd, SamplePos, SampleStart)
};

// What AI functions remember of the bot, by the asset id of the function. The last two are made when first needed.
struct AIFrameControlNode {
    FrameDictionaryRef<int64_t, int32_t> Delay;     // when a check that waits may pass again
    FrameDictionaryRef<int64_t, int32_t> Interval;  // the same
    FrameDictionaryRef<int64_t, int32_t> PropNodes; // the pile of props that a search found last
    FrameDictionaryRef<int64_t, AICalcAttackPosNode> Samples;
    RECORD(AIFrameControlNode, 1279, Delay, Interval, PropNodes, Samples)
};

struct AIInfo {
    CombatState CurState{};
    CombatState LastState{};
    int32_t Level = 0;    // row of the level table
    int32_t Response = 0; // ticks until a new goal may be chosen
    FixedNum Precision;
    RECORD(AIInfo, 1283, CurState, LastState, Level, Response, Precision)
};

// The discrete action that a bot wants in this tick. Read as if its player had sent a command.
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
    const CommandBase* GetAICommand(PlayerSlot player) const; // as that player would have sent it; null: none
    std::string TypeToString() const;
    std::string ToString() const;
};

struct IgnoreInfo {
    int32_t IgnoreCheck = 0; // ticks left without range and sight tests for the target
    int32_t Valid = 0;       // Entity is no target until this tick
    EntityHandle Entity;
    RECORD(IgnoreInfo, 1291, IgnoreCheck, Valid, Entity)
};

// Whom it is after.
struct PursuitInfo {
    int32_t AimFrame = 0;       // ticks left to aim
    int32_t AttackInterval = 0; // ticks until the next attack
    int32_t Durability = 0;     // 0: gives up
    int32_t LockAtkDir = 0;     // ticks left in which the aim stays
    int32_t MoveFrame = 0;      // ticks until Position changes
    int32_t SampleFrame = 0;    // ticks until the next sample
    EntityHandle Attker;        // last attacker
    EntityHandle Target;
    FixedVector3 FovPosition; // where the target was last seen
    FixedVector3 Position;    // where it goes
    RECORD(PursuitInfo, 1297, AimFrame, AttackInterval, Durability, LockAtkDir, MoveFrame, SampleFrame, Attker, Target,
           FovPosition, Position)

    bool IsValid() const { return Target && Durability > 0; }
};

struct AIEnvInfo {
    sim::IgnoreInfo IgnoreInfo;
    sim::PursuitInfo PursuitInfo;
    RECORD(AIEnvInfo, 1301, IgnoreInfo, PursuitInfo)
};

// One event for the main-thread AI system, which clears it before it acts.
struct AIEventInfo {
    AIEvent Event{};
    EntityHandle Target;
    AIDynamicValue Value1;
    AIDynamicValue Value2;
    AIDynamicValue Value3;
    AIDynamicValue Value4;
    RECORD(AIEventInfo, 1303, Event, Target, Value1, Value2, Value3, Value4)
};

// A loot box that it leaves. What is in it is drawn for all, so the main-thread AI system makes it.
struct AIFallingBox {
    int32_t Id = 0; // PropBoxConfig
    FixedVector3 Angles;
    FixedVector3 Point;
    RECORD(AIFallingBox, 1427, Id, Angles, Point)
};

struct AIAgent {
    AvatarAIType AIType{}; // who controls the character
    Bool32 EnableMove;
    FrameListRef<AIFallingBox> FallingBoxes; // of this tick
    sim::AIContext AIContext;
    AIFrameControlNode FrameControlNodeData;
    sim::AIInfo AIInfo;
    Input AIInput; // stands in for a player's
    AICalcAttackPosNode CalcAttackPosNodeData;
    sim::AICommand AICommand;
    sim::AIEnvInfo AIEnvInfo;
    sim::AIEventInfo AIEventInfo;
    RECORD(AIAgent, 641, AIType, EnableMove, FallingBoxes, AIContext, FrameControlNodeData, AIInfo, AIInput,
           CalcAttackPosNodeData, AICommand, AIEnvInfo, AIEventInfo)

    // Each writes the agent's command, over any earlier one. False without an agent.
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
