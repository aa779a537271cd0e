#include "sim/bots/functions.h"
#include "sim/match/ability_ex.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/squad_utils.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/kda.h"
#include "sim/model/log_utils.h"

// AI functions to find targets, and to check whether the bot can reach and hit them with its weapon or ability.
namespace sim {
namespace {

struct GetNearestEnemy : BotFunction<AILogFunction<EntityHandle>, Board, GOAPAgent> {
    AIValueParam<FixedNum> SearchRange;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Cancel;
    AI_ASSET(GetNearestEnemy, BotFunction, SearchRange, DistanceType, StealthType, PeculiarType)

    EntityHandle Evaluate(const Bot& bot) const override {
        return AvatarEx::GetNearestAvatar(bot.View, bot.Self, bot(SearchRange), DistanceType, StealthType, PeculiarType,
                                          IsShowLog());
    }
};

// The nearest enemy with a bounty, whose position all players know.
struct GetBountyTarget : BotFunction<AIValueFunction<EntityHandle>, Board> {
    AI_ASSET(GetBountyTarget, BotFunction)

    EntityHandle Evaluate(const Bot& bot) const override {
        EntityHandle nearest;
        FixedNum best = FixedNum::Max();
        const int32_t flag = SquadUtils::Flag(bot.View, bot.Self);
        for (auto [entity, record] : bot.View->All<KdaRecord>()) {
            if (!record->CurrData.IsBountyTarget || SquadUtils::Flag(bot.View, entity) == flag) continue;
            const CombatFsm* fsm = bot.View->TryGet<CombatFsm>(entity);
            if (!fsm || fsm->State == CombatState::Death) continue;
            const FixedNum distance = AvatarEx::CalcSqrDistanceToEntity(bot.View, bot.Self, entity);
            if (distance < best) {
                best = distance;
                nearest = entity;
            }
        }
        return nearest;
    }
};

struct GetNearestTarget : BotFunction<AILogFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::SearchType SearchType = sim::SearchType::All;
    int32_t EliminateMark = 0;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearestTarget, BotFunction, SearchRange, Target, SearchType, EliminateMark, StealthType, PeculiarType)
    AI_REFS(Target, SearchRange)

    EntityHandle Evaluate(const Bot& bot) const override {
        FixedNum range = bot(SearchRange);
        EntityHandle centre = bot.OrSelf(Target), found;
        if (range > 0)
            found = CommonEx::GetNearestTarget(bot.View, bot.Self, centre, SearchType, range, StealthType, PeculiarType,
                                               EliminateMark, IsShowLog());
        if (IsShowLog())
            LogUtils::AIInfo(
                common::Format("[Entity_{0}]GOAP: [{1}]GetNearestTarget->{2}", bot.Self.Index, centre.Index, found));
        return found;
    }
};

struct GetNearestTargetInRect : BotFunction<AILogFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchLength, SearchWidth;
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::SearchType SearchType = sim::SearchType::All;
    int32_t EliminateMark = 0;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearestTargetInRect, BotFunction, SearchLength, SearchWidth, Target, SearchType, EliminateMark,
             StealthType, PeculiarType)
    AI_REFS(Target, SearchLength, SearchWidth)

    EntityHandle Evaluate(const Bot& bot) const override {
        FixedNum length = bot(SearchLength), width = bot(SearchWidth);
        EntityHandle centre = bot.OrSelf(Target), found;
        if (length > 0 && width > 0)
            found = CommonEx::GetNearestTarget(bot.View, bot.Self, centre, SearchType, length, width, StealthType,
                                               PeculiarType, EliminateMark, IsShowLog());
        if (IsShowLog())
            LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP: [{1}]GetNearestTargetInRect->{2}", bot.Self.Index,
                                            centre.Index, found));
        return found;
    }
};

struct GetNearEnemiesCount : BotFunction<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearEnemiesCount, BotFunction, Target, StealthType, PeculiarType)

    int32_t Evaluate(const Bot& bot) const override {
        return CommonEx::GetNearEnemiesCount(bot.View, bot.Self, bot.OrSelf(Target), StealthType, PeculiarType);
    }
};

struct GetNearEnemiesCountInRect : BotFunction<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    FixedVector2 Size;
    AI_ASSET(GetNearEnemiesCountInRect, BotFunction, Target, StealthType, PeculiarType, Size)

    int32_t Evaluate(const Bot& bot) const override {
        if (Size == FixedVector2::Zero()) return 0;
        return CommonEx::GetNearEnemiesCountInRect(bot.View, bot.Self, bot.OrSelf(Target), FromXZ(Size), StealthType,
                                                   PeculiarType);
    }
};

struct CheckTargetInAttackRange : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CheckTargetInAttackRange, BotFunction, Target, DistanceType)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target &&
               AvatarEx::CheckAvatarInAttackRange(bot.View, bot.Self, target, DistanceType, WeaponHoldType::Current);
    }
};

struct CheckInTargetAttackRange : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CheckInTargetAttackRange, BotFunction, Target, DistanceType)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target &&
               AvatarEx::CheckAvatarInAttackRange(bot.View, target, bot.Self, DistanceType, WeaponHoldType::Current);
    }
};

struct CheckTargetCanAttack : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    WeaponHoldType HoldType = WeaponHoldType::Current;
    AI_ASSET(CheckTargetCanAttack, BotFunction, Target, DistanceType, HoldType)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target && AvatarEx::CheckTargetCanAttack(bot.View, bot.Self, target, DistanceType, HoldType);
    }
};

struct CheckHitTarget : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(CheckHitTarget, BotFunction, Target)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target && AvatarEx::CheckHitTarget(bot.View, bot.Self, target, false);
    }
};

struct GetEntityAttackRange : BotFunction<AIValueFunction<FixedNum>, Board> {
    AIValueParam<EntityHandle> Value;
    sim::AttackRangeType AttackRangeType = sim::AttackRangeType::CurrentWeapon;
    AI_ASSET(GetEntityAttackRange, BotFunction, Value, AttackRangeType)

    FixedNum Evaluate(const Bot& bot) const override {
        return AvatarEx::GetAvatarAttackRange(bot.View, bot.OrSelf(Value), AttackRangeType);
    }
};

struct CheckAvatarInAttackRange : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    sim::AttackRangeType AttackRangeType = sim::AttackRangeType::CurrentWeapon;
    AI_ASSET(CheckAvatarInAttackRange, BotFunction, Value, AttackRangeType)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Value);
        return target && AvatarEx::CheckAvatarInAttackRange(bot.View, bot.Self, target, AttackRangeType);
    }
};

struct CalcDistanceToTarget : BotFunction<AIConditionFunction<FixedNum>, Board, Gate> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CalcDistanceToTarget, BotFunction, Target, DistanceType)

    FixedNum Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return DistanceType == sim::DistanceType::Real
                   ? AvatarEx::CalcDistanceToEntity(bot.View, bot.Self, target)
                   : AvatarEx::CalcSimpleDistanceToEntity(bot.View, bot.Self, target);
    }
    FixedNum Default(const Bot&) const override { return FixedNum::Max(); }
};

struct CheckAbilityReady : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckAbilityReady, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override { return AbilityEx::CheckAbilityReady(bot.View, bot.OrSelf(Value)); }
};

struct CheckAbilityPos : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CheckAbilityPos, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override { return AbilityEx::CheckAbilityPos(bot.View, bot.Self, bot(Value)); }
};

struct CheckTargetInAbilityRange : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<EntityHandle> Value;
    FixedNum Range; // 0: the ability's own range
    AI_ASSET(CheckTargetInAbilityRange, BotFunction, Value, Range)

    bool Evaluate(const Bot& bot) const override {
        return AbilityEx::CheckTargetInAbilityRange(bot.View, bot.Self, bot(Value), Range);
    }
};

struct CheckCastSpell : BotFunction<AIConditionFunction<bool>, Board, Gate, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    FixedNum Range = 5;
    AI_ASSET(CheckCastSpell, BotFunction, Target, Range)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        if (target && AvatarEx::CalcDistanceToEntity(bot.View, bot.Self, target) >= Range) return false;
        return AvatarEx::CheckCastSpell(bot.View, bot.Self);
    }
};

} // namespace
} // namespace sim
