#include "sim/actors/npc_thread_update_system.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/functions.h"
#include "sim/tables/npc_config.h"

// AI functions for an NPC's own state and settings.
namespace sim {
namespace {

struct GetNpcPursuitAttker : BotFunction<AIValueFunction<EntityHandle>> {
    AI_ASSET(GetNpcPursuitAttker, BotFunction)
    EntityHandle Evaluate(const Bot& bot) const override {
        return AICoreSystem::GetPursuitAttacker(bot.View, bot.Self);
    }
};
struct GetNpcPursuitTarget : BotFunction<AIValueFunction<EntityHandle>> {
    AI_ASSET(GetNpcPursuitTarget, BotFunction)
    EntityHandle Evaluate(const Bot& bot) const override { return AICoreSystem::GetPursuitTarget(bot.View, bot.Self); }
};
struct GetNpcPursuitPosition : BotFunction<AIValueFunction<FixedVector3>> {
    AI_ASSET(GetNpcPursuitPosition, BotFunction)
    FixedVector3 Evaluate(const Bot& bot) const override {
        return AICoreSystem::GetPursuitPosition(bot.View, bot.Self);
    }
};
struct GetNpcDurability : BotFunction<AIValueFunction<int32_t>> {
    AI_ASSET(GetNpcDurability, BotFunction)
    int32_t Evaluate(const Bot& bot) const override { return AICoreSystem::GetDurability(bot.View, bot.Self); }
};

struct CheckNpcDurability : BotFunction<AIValueFunction<bool>> {
    sim::DurableState DurableState = sim::DurableState::Max; // one or several flags
    AI_ASSET(CheckNpcDurability, BotFunction, DurableState)

    bool Evaluate(const Bot& bot) const override {
        auto state = uint8_t(NpcThreadUpdateSystem::GetDurableState(bot.View, bot.Self));
        return (uint8_t(DurableState) & state) == state;
    }
};

struct CheckInPursuitRange : BotFunction<AIValueFunction<bool>> {
    AI_ASSET(CheckInPursuitRange, BotFunction)
    bool Evaluate(const Bot& bot) const override {
        return NpcThreadUpdateSystem::CheckInPursuitRange(bot.View, bot.Self);
    }
};

struct CheckNpcState : BotFunction<AIConditionFunction<bool>, Board> {
    AIValueParam<EntityHandle> Entity;
    sim::NpcState NpcState = sim::NpcState::Idle;
    AI_ASSET(CheckNpcState, BotFunction, Entity, NpcState)

    bool Evaluate(const Bot& bot) const override {
        return NpcThreadUpdateSystem::GetNpcState(bot.View, bot.OrSelf(Entity), IsShowLog()) == NpcState;
    }
};

struct CheckNpcBulletEnough : BotFunction<AIConditionFunction<bool>, Board> {
    AIValueParam<int32_t> Value;
    AI_ASSET(CheckNpcBulletEnough, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override {
        return NpcThreadUpdateSystem::GetNpcBulletCount(bot.View, bot.Self) >= bot(Value);
    }
};

// Defines a function that returns one field of the NPC's table row.
#define NPC_FUNCTION(Type, Name, Getter)                                                               \
    struct Name : BotFunction<AIValueFunction<Type>> {                                                 \
        AI_ASSET(Name, BotFunction)                                                                    \
        Type Evaluate(const Bot& bot) const override { return NpcConfig::Getter(bot.View, bot.Self); } \
    };
NPC_FUNCTION(FixedNum, GetNpcViewRange, GetNpcViewRange)
NPC_FUNCTION(FixedNum, GetNpcAttackRange, GetNpcAttackRange)
NPC_FUNCTION(FixedNum, GetNpcPursuitRange, GetNpcPursuitRange)
NPC_FUNCTION(int32_t, GetNpcAttackInterval, GetNpcAttackInterval)
NPC_FUNCTION(int32_t, GetNpcReloadTime, GetNpcReloadTime)
NPC_FUNCTION(int32_t, GetNpcTriggerId, GetTriggerId)
NPC_FUNCTION(int32_t, GetNpcFallingPropId, GetFallingPropId)
NPC_FUNCTION(int32_t, GetNpcFallingBoxId, GetFallingBoxId)
NPC_FUNCTION(FixedVector3, GetNpcLaunchPoint, GetNpcLaunchPoint)
#undef NPC_FUNCTION

} // namespace
} // namespace sim
