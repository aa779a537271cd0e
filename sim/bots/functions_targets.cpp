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

struct GetNearestEnemy : Asks<AILogFunction<EntityHandle>, Board, GOAPAgent> {
    AIValueParam<FixedNum> SearchRange;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Cancel;
    AI_ASSET(GetNearestEnemy, Asks, SearchRange, DistanceType, StealthType, PeculiarType)

    EntityHandle Ask(const Bot& bot) const override {
        return AvatarEx::GetNearestAvatar(bot.View, bot.Self, bot(SearchRange), DistanceType, StealthType, PeculiarType,
                                          IsShowLog());
    }
};

// The nearest enemy with a bounty, whose position all players know.
struct GetBountyTarget : Asks<AIValueFunction<EntityHandle>, Board> {
    AI_ASSET(GetBountyTarget, Asks)

    EntityHandle Ask(const Bot& bot) const override {
        EntityHandle nearest;
        FixedNum best = FixedNum::Max();
        const int32_t flag = SquadUtils::Flag(bot.View, bot.Self);
        for (auto [entity, record] : bot.View->All<KdaRecord>()) {
            if (!record->CurrData.IsBountyTarget || SquadUtils::Flag(bot.View, entity) == flag) continue;
            const CombatFsm* fsm = bot.View->TryGet<CombatFsm>(entity);
            if (!fsm || fsm->State == CombatState::Death) continue;
            const FixedNum distance = AvatarEx::CalcSqrDistanceToEntity(bot.View, bot.Self, entity);
            if (distance < best) best = distance, nearest = entity;
        }
        return nearest;
    }
};

struct GetNearestTarget : Asks<AILogFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchRange;
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::SearchType SearchType = sim::SearchType::All;
    int32_t EliminateMark = 0;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearestTarget, Asks, SearchRange, Target, SearchType, EliminateMark, StealthType, PeculiarType)
    AI_REFS(Target, SearchRange)

    EntityHandle Ask(const Bot& bot) const override {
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

struct GetNearestTargetInRect : Asks<AILogFunction<EntityHandle>, Board> {
    AIValueParam<FixedNum> SearchLength, SearchWidth;
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::SearchType SearchType = sim::SearchType::All;
    int32_t EliminateMark = 0;
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearestTargetInRect, Asks, SearchLength, SearchWidth, Target, SearchType, EliminateMark, StealthType,
             PeculiarType)
    AI_REFS(Target, SearchLength, SearchWidth)

    EntityHandle Ask(const Bot& bot) const override {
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

struct GetNearEnemiesCount : Asks<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    AI_ASSET(GetNearEnemiesCount, Asks, Target, StealthType, PeculiarType)

    int32_t Ask(const Bot& bot) const override {
        return CommonEx::GetNearEnemiesCount(bot.View, bot.Self, bot.OrSelf(Target), StealthType, PeculiarType);
    }
};

struct GetNearEnemiesCountInRect : Asks<AIValueFunction<int32_t>, Board> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    sim::StealthType StealthType = sim::StealthType::Default;
    sim::PeculiarType PeculiarType = sim::PeculiarType::Ignore;
    FixedVector2 Size;
    AI_ASSET(GetNearEnemiesCountInRect, Asks, Target, StealthType, PeculiarType, Size)

    int32_t Ask(const Bot& bot) const override {
        if (Size == FixedVector2::Zero()) return 0;
        return CommonEx::GetNearEnemiesCountInRect(bot.View, bot.Self, bot.OrSelf(Target), FromXZ(Size), StealthType,
                                                   PeculiarType);
    }
};

struct CheckTargetInAttackRange : Asks<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CheckTargetInAttackRange, Asks, Target, DistanceType)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target &&
               AvatarEx::CheckAvatarInAttackRange(bot.View, bot.Self, target, DistanceType, WeaponHoldType::Current);
    }
};

struct CheckInTargetAttackRange : Asks<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CheckInTargetAttackRange, Asks, Target, DistanceType)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target &&
               AvatarEx::CheckAvatarInAttackRange(bot.View, target, bot.Self, DistanceType, WeaponHoldType::Current);
    }
};

struct CheckTargetCanAttack : Asks<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    WeaponHoldType HoldType = WeaponHoldType::Current;
    AI_ASSET(CheckTargetCanAttack, Asks, Target, DistanceType, HoldType)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target && AvatarEx::CheckTargetCanAttack(bot.View, bot.Self, target, DistanceType, HoldType);
    }
};

struct CheckHitTarget : Asks<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AI_ASSET(CheckHitTarget, Asks, Target)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return target && AvatarEx::CheckHitTarget(bot.View, bot.Self, target, false);
    }
};

struct GetEntityAttackRange : Asks<AIValueFunction<FixedNum>, Board> {
    AIValueParam<EntityHandle> Value;
    sim::AttackRangeType AttackRangeType = sim::AttackRangeType::CurrentWeapon;
    AI_ASSET(GetEntityAttackRange, Asks, Value, AttackRangeType)

    FixedNum Ask(const Bot& bot) const override {
        return AvatarEx::GetAvatarAttackRange(bot.View, bot.OrSelf(Value), AttackRangeType);
    }
};

struct CheckAvatarInAttackRange : Asks<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    sim::AttackRangeType AttackRangeType = sim::AttackRangeType::CurrentWeapon;
    AI_ASSET(CheckAvatarInAttackRange, Asks, Value, AttackRangeType)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Value);
        return target && AvatarEx::CheckAvatarInAttackRange(bot.View, bot.Self, target, AttackRangeType);
    }
};

struct CalcDistanceToTarget : Asks<AIConditionFunction<FixedNum>, Board, Gate> {
    AIValueParam<EntityHandle> Target;
    sim::DistanceType DistanceType = sim::DistanceType::Simple;
    AI_ASSET(CalcDistanceToTarget, Asks, Target, DistanceType)

    FixedNum Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        return DistanceType == sim::DistanceType::Real
                   ? AvatarEx::CalcDistanceToEntity(bot.View, bot.Self, target)
                   : AvatarEx::CalcSimpleDistanceToEntity(bot.View, bot.Self, target);
    }
    FixedNum Default(const Bot&) const override { return FixedNum::Max(); }
};

struct CheckAbilityReady : Asks<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckAbilityReady, Asks, Value)

    bool Ask(const Bot& bot) const override { return AbilityEx::CheckAbilityReady(bot.View, bot.OrSelf(Value)); }
};

struct CheckAbilityPos : Asks<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CheckAbilityPos, Asks, Value)

    bool Ask(const Bot& bot) const override { return AbilityEx::CheckAbilityPos(bot.View, bot.Self, bot(Value)); }
};

struct CheckTargetInAbilityRange : Asks<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<EntityHandle> Value;
    FixedNum Range; // 0: the ability's own range
    AI_ASSET(CheckTargetInAbilityRange, Asks, Value, Range)

    bool Ask(const Bot& bot) const override {
        return AbilityEx::CheckTargetInAbilityRange(bot.View, bot.Self, bot(Value), Range);
    }
};

struct CheckCastSpell : Asks<AIConditionFunction<bool>, Board, Gate, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    FixedNum Range = 5;
    AI_ASSET(CheckCastSpell, Asks, Target, Range)

    bool Ask(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        if (target && AvatarEx::CalcDistanceToEntity(bot.View, bot.Self, target) >= Range) return false;
        return AvatarEx::CheckCastSpell(bot.View, bot.Self);
    }
};

} // namespace
} // namespace sim
