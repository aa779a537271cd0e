#include "sim/actors/avatar_thread_system.h"
#include "sim/bots/functions.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/weapon_ex.h"

// AI functions for the state of the bot or another character: hero, properties, combat state, health, visibility.
namespace sim {

// Heroes as flags, by avatar id.
enum class Hero : int32_t {
    ID_1001 = 1,
    ID_1002 = 2,
    ID_1003 = 4,
    ID_1004 = 8,
    ID_1005 = 16,
    ID_1006 = 32,
    ID_1007 = 64,
    ID_1008 = 128,
    ID_1009 = 256
};
ENUM_NAMES(Hero, ID_1001, ID_1002, ID_1003, ID_1004, ID_1005, ID_1006, ID_1007, ID_1008, ID_1009)

namespace {

struct CheckHeroId : BotFunction<AIValueFunction<bool>> {
    sim::Hero Hero{};
    AI_ASSET(CheckHeroId, BotFunction, Hero)

    bool Evaluate(const Bot& bot) const override {
        int32_t id = AvatarEx::GetAvatarId(bot.View, bot.Self);
        return id > 0 && uint32_t(Hero) >> ((id + 23) & 31) & 1;
    }
};

struct GetAvatarProperties : BotFunction<AIValueFunction<FixedNum>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Entity;
    sim::PropertyType PropertyType = sim::PropertyType::Health;
    AI_ASSET(GetAvatarProperties, BotFunction, Entity, PropertyType)

    FixedNum Evaluate(const Bot& bot) const override {
        return AvatarEx::GetAvatarProperties(bot.View, bot.OrSelf(Entity), PropertyType);
    }
};

struct GetBirthAreaId : BotFunction<AIConditionFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(GetBirthAreaId, BotFunction, Value)
    AI_REFS(Value)

    int32_t Evaluate(const Bot& bot) const override { return AvatarEx::GetBirthAreaId(bot.View, bot.OrSelf(Value)); }
};

// Whether state is one of states. An unknown state (Any) matches all.
bool IsIn(ECombatState states, CombatState state) { return state == CombatState::Any || InState(states, state); }

struct CheckEntityCombatState : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Entity;
    ECombatState CombatState{};
    AI_ASSET(CheckEntityCombatState, BotFunction, Entity, CombatState)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle entity = bot.OrSelf(Entity);
        const AIAgent* agent = bot.View->TryGet<AIAgent>(entity);
        if (!agent) return false;
        return IsIn(CombatState, agent->AIType == AvatarAIType::Unmanaged
                                     ? AvatarEx::GetEntityCombatState(bot.View, entity)
                                     : agent->AIInfo.CurState);
    }
};

struct CheckEntityLastCombatState : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Entity;
    ECombatState CombatState{};
    AI_ASSET(CheckEntityLastCombatState, BotFunction, Entity, CombatState)

    bool Evaluate(const Bot& bot) const override {
        const AIAgent* agent = bot.View->TryGet<AIAgent>(bot.OrSelf(Entity));
        return agent && IsIn(CombatState, agent->AIInfo.LastState);
    }
};

struct CheckEntitySwitchCombatState : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Entity;
    CombatState InState = CombatState::Idle; // the previous state
    ECombatState OutState{};                 // the current state: one or several flags
    AI_ASSET(CheckEntitySwitchCombatState, BotFunction, Entity, InState, OutState)

    bool Evaluate(const Bot& bot) const override {
        const AIAgent* agent = bot.View->TryGet<AIAgent>(bot.OrSelf(Entity));
        return agent && agent->AIInfo.LastState == InState && IsIn(OutState, agent->AIInfo.CurState);
    }
};

struct CheckHasBuff : BotFunction<AIValueFunction<bool>> {
    int32_t buffId = 0;
    AI_ASSET(CheckHasBuff, BotFunction, buffId)
    bool Evaluate(const Bot& bot) const override { return AvatarEx::HasBuff(bot.View, bot.Self, buffId); }
};

// Despite its name, true if the health is below healthRatio.
struct CheckInHealth : BotFunction<AIValueFunction<bool>> {
    FixedNum healthRatio = FixedNum(1) / 5;
    AI_ASSET(CheckInHealth, BotFunction, healthRatio)
    bool Evaluate(const Bot& bot) const override {
        return AvatarEx::GetAvatarHealthRatio(bot.View, bot.Self) < healthRatio;
    }
};

struct GetHealthRatio : BotFunction<AIValueFunction<FixedNum>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(GetHealthRatio, BotFunction, Target)

    FixedNum Evaluate(const Bot& bot) const override { return AvatarEx::GetAvatarHealthRatio(bot.View, bot(Target)); }
};

struct GetHealthTotalRatio : BotFunction<AIValueFunction<FixedNum>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(GetHealthTotalRatio, BotFunction, Target)

    FixedNum Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        FixedNum now =
            AvatarEx::GetAvatarCurHealth(bot.View, target) + AvatarEx::GetAvatarCurReplyHealth(bot.View, target);
        FixedNum maxHealth = FixedNum(AvatarEx::GetAvatarMaxHealth(bot.View, target)) +
                             AvatarEx::GetAvatarMaxReplyHealth(bot.View, target);
        return now / maxHealth;
    }
};

struct CheckReceiveHarm : BotFunction<AILogFunction<bool>, Board> {
    AIValueParam<EntityHandle> Target;
    int32_t Vaild = 6; // ticks for which a hit counts as recent
    EHarmSource Value = EHarmSource::None;
    AI_ASSET(CheckReceiveHarm, BotFunction, Target, Vaild, Value)

    bool Evaluate(const Bot& bot) const override {
        return AvatarEx::CheckReceiveHarm(bot.View, bot.OrSelf(Target), Vaild, Value, IsShowLog());
    }
};

// Whether no enemy nearby can hit the bot, and the poison is more than 2 units away. Also sets the planner's
// InSafeRange.
struct CheckInSafeRange : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    FixedNum Range = 10;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CheckInSafeRange, BotFunction, Range, DistanceType)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle enemy = AvatarEx::GetNearestAvatar(bot.View, bot.Self, Range, DistanceType, StealthType::Default,
                                                        PeculiarType::Cancel, IsShowLog());
        bool isSafe = !(enemy && AvatarEx::CheckAvatarInAttackRange(bot.View, enemy, bot.Self, DistanceType,
                                                                    WeaponHoldType::Current)) &&
                      PoisonCircleEx::GetPoisonCircleDistance(bot.View, bot.Self) > 2;
        AvatarEx::SetGOAPState(bot.View, bot.Self, EWorldState::InSafeRange, isSafe);
        return isSafe;
    }
};

// Position of the nearest grass, where the bot can hide.
struct GetNearestGrass : BotFunction<AIValueFunction<FixedVector3>, Board> {
    AIValueParam<FixedVector3> Value;
    AIValueParam<FixedNum> SearchRange;
    bool Random = false;
    AI_ASSET(GetNearestGrass, BotFunction, Value, SearchRange, Random)

    FixedVector3 Evaluate(const Bot& bot) const override {
        FixedVector3 centre = bot(Value);
        FixedNum range = bot(SearchRange);
        return AvatarEx::GetNearestGrass(bot.View, bot.Self, range, centre, Random);
    }
};

struct CheckAvatarInGrass : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckAvatarInGrass, BotFunction, Value)
    bool Evaluate(const Bot& bot) const override { return AvatarEx::CheckAvatarInGrass(bot.View, bot.OrSelf(Value)); }
};

// Despite its name, true if the entity is invisible.
struct CheckVisible : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckVisible, BotFunction, Value)
    bool Evaluate(const Bot& bot) const override {
        return AvatarThreadSystem::IsInvisible(bot.View, bot.OrSelf(Value));
    }
};

struct CheckPeculiarState : BotFunction<AIConditionFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckPeculiarState, BotFunction, Value)
    AI_REFS(Value)
    bool Evaluate(const Bot& bot) const override { return ParamUtils::GetPeculiarState(bot.View, bot.OrSelf(Value)); }
};

} // namespace
} // namespace sim
