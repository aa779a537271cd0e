#include "common/errors.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_var_filter_config.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/buff.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/falling.h"
#include "sim/model/filter.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/personalize.h"
#include "sim/model/prop_type.h"
#include "sim/model/reward.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/harm_filter_config.h"
#include "sim/tables/pick_cost_filter_config.h"
#include "sim/tables/recover_filter_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"

// Graph nodes that read the state of a character or NPC. Missing components read as 0, unless stated otherwise.
namespace sim::nodes {
namespace {

struct SdGetAvatar : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> AvatarId, SkinId, Rank, PersonalRank, KillEffectId;
    int32_t DefaultKillEffectId = 0; // if the player chose none
    SdOut<SdPortInt> Level;
    SD_NODE(SdGetAvatar, SdValue, Target, AvatarId, SkinId, Rank, PersonalRank, KillEffectId, DefaultKillEffectId,
            Level)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.Or(context.Entity);
        const Avatar* avatar = context.F.TryGet<Avatar>(target);
        const KdaRecord* record = context.F.TryGet<KdaRecord>(target);
        const Personalize* personalize = context.F.TryGet<Personalize>(target);
        AvatarId = avatar ? avatar->AvatarId : 0;
        SkinId = avatar ? avatar->SkinId : 0;
        Level = avatar ? avatar->Level : 0;
        Rank = record ? record->CurrData.Rank : 0;
        PersonalRank = record ? record->CurrData.PersonalRank : 0;
        KillEffectId = personalize && personalize->KillEffectId != 0 ? personalize->KillEffectId : DefaultKillEffectId;
    }
};

// If the target has no stamina, the outputs keep their values.
struct SdGetVigorTopValue : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> CurrVal, MaxVal;
    SD_NODE(SdGetVigorTopValue, SdValue, Target, CurrVal, MaxVal)

    void Do(const SdContext& context) override {
        const Avatar* avatar = context.F.TryGet<Avatar>(Target.Or(context.Entity));
        if (!avatar) return;
        CurrVal = avatar->Vigor;
        MaxVal = avatar->MaxVigor;
    }
};

// Scores of the reward mode.
struct SdGetRewardScore : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> MaxScore; // score of the leading player
    SdOut<SdPortInt> Score, Rank, IsBountyTarget;
    SD_NODE(SdGetRewardScore, SdValue, Target, MaxScore, Score, Rank, IsBountyTarget)

    void Do(const SdContext& context) override {
        const KdaRecord* record = context.F.TryGet<KdaRecord>(Target.OrIfNone(context.Entity));
        Score = record ? record->CurrData.RewardScore : 0;
        Rank = record ? record->CurrData.RewardRank : 0;
        IsBountyTarget = record && record->CurrData.IsBountyTarget ? 1 : 0;
        if (MaxScore) MaxScore = context.F.Get<RewardInfo>(context.F.Global()->PoisonCircleEntity).FirstScore;
    }
};

struct SdGetHealth : SdValue {
    SdOut<SdPortInt> Health, TotalHealth, ReplyHealth, TotalReplyHealth, LockHealth;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdGetHealth, SdValue, Health, TotalHealth, ReplyHealth, TotalReplyHealth, LockHealth, Target)

    void Do(const SdContext& context) override {
        const Damageable* damageable = context.F.TryGet<Damageable>(Target.OrIfNone(context.Entity));
        Health = damageable ? damageable->Health : 0;
        TotalHealth = damageable ? damageable->MaxHealth : 0;
        ReplyHealth = damageable ? damageable->ReplyHealth : 0;
        TotalReplyHealth = damageable ? damageable->MaxReplyHealth : 0;
        LockHealth = damageable ? damageable->LockHealth : 0;
    }
};

// Throws if the target has no Damageable.
struct SdGetDamageable : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Health, MaxHealth, ReplyHealth, MaxReplyHealth, Armor, InvincibleTime, MinHarmVal;
    SD_NODE(SdGetDamageable, SdValue, Target, Health, MaxHealth, ReplyHealth, MaxReplyHealth, Armor, InvincibleTime,
            MinHarmVal)

    void Do(const SdContext& context) override {
        const Damageable& damageable = context.F.Get<Damageable>(Target.Or(context.Entity));
        Health = damageable.Health;
        MaxHealth = damageable.MaxHealth;
        ReplyHealth = damageable.ReplyHealth;
        MaxReplyHealth = damageable.MaxReplyHealth;
        Armor = damageable.Armor;
        InvincibleTime = damageable.InvincibleTime;
        MinHarmVal = damageable.MinHarmVal;
    }
};

// If the target has no Damageable, the outputs keep their values.
struct SdGetBaseArmor : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> BackVal, MaxVal;
    SD_NODE(SdGetBaseArmor, SdValue, Target, BackVal, MaxVal)

    void Do(const SdContext& context) override {
        const Damageable* damageable = context.F.TryGet<Damageable>(Target.OrIfNone(context.Entity));
        if (!damageable) return;
        BackVal = damageable->Armor;
        MaxVal = damageable->MaxArmor;
    }
};

struct SdDamageableMark : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Mark, Value1;
    SD_NODE(SdDamageableMark, SdValue, Target, Mark, Value1)

    void Do(const SdContext& context) override {
        const DamageableMark* mark = context.F.TryGet<DamageableMark>(Target.Or(context.Entity));
        Mark = mark ? mark->Mark : 0;
        Value1 = mark ? mark->Value1 : 0;
    }
};

struct SdGetHarm : SdValue {
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortInt> HarmVal;
    SdOut<SdPortEntity> Source;
    SdOut<SdPortInt> HarmSource;
    SD_NODE(SdGetHarm, SdValue, HarmInfo, HarmVal, Source, HarmSource)

    void Do(const SdContext&) override {
        const sim::HarmInfo harm = HarmInfo.Value();
        HarmVal = harm.Val;
        Source = harm.SourceEntity;
        HarmSource = int32_t(harm.Source);
    }
};

// Scales a damage value by Ratio.
struct SdGetHarmVal : SdValue {
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdIn<SdPortFP> InputRatio;
    SdOut<SdPortInt> HarmVal;
    SdOut<SdPortEntity> Source;
    FixedNum Ratio = 1000; // in per mille
    SD_NODE(SdGetHarmVal, SdValue, HarmInfo, InputRatio, HarmVal, Source, Ratio)

    void Do(const SdContext&) override {
        const sim::HarmInfo harm = HarmInfo.Value();
        HarmVal = (InputRatio.Or(Ratio) * harm.Val / 1000).ToInt();
        Source = harm.SourceEntity;
    }
};

// Effect of a modifier from the filter tables.
struct SdGetFilterData : SdValue {
    FilterType Type{};
    int32_t Id = 0;
    SdIn<SdPortInt> InputId;
    SdOut<SdPortFP> FixedValue, Ratio, CorrectedValue;
    SD_NODE(SdGetFilterData, SdValue, Type, Id, InputId, FixedValue, Ratio, CorrectedValue)

    void Do(const SdContext&) override {
        FilterTerms terms = Find(InputId.Or(Id));
        FixedValue = terms.FixedValue;
        Ratio = terms.Ratio;
        CorrectedValue = terms.CorrectedValue;
    }
    FilterTerms Find(int32_t id) const {
        auto of = [](const auto& filter) {
            return FilterTerms{filter.FixedValue, filter.Ratio, filter.CorrectedValue};
        };
        switch (Type) {
        case FilterType::Harm:
            return of(HarmFilterConfig::GetFilter(id));
        case FilterType::Recover:
            return of(RecoverFilterConfig::GetFilter(id));
        case FilterType::Avatar:
            return of(AvatarFilterConfig::GetFilter(id));
        case FilterType::Weapon:
            return of(WeaponFilterConfig::GetFilter(id));
        case FilterType::SdVar:
            return of(SdVarFilterConfig::GetFilter(id));
        case FilterType::Tac:
            return of(TacFilterConfig::GetFilter(id));
        case FilterType::PickCost:
            return of(PickCostFilterConfig::GetFilter(id));
        }
        return {};
    }
};

// Throws if the target has no CombatFsm.
struct SdGetBattleState : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> InBattle, LastBattleTick, BattleTick;
    SD_NODE(SdGetBattleState, SdValue, Target, InBattle, LastBattleTick, BattleTick)

    void Do(const SdContext& context) override {
        const CombatFsm& fsm = context.F.Get<CombatFsm>(Target.Or(context.Entity));
        InBattle = fsm.InBattle ? 1 : 0;
        LastBattleTick = fsm.LastBattleTick;
        BattleTick = fsm.BattleTick;
    }
};

// If the entity has no CombatFsm, the chain ends here.
struct SdGetCombatFsm : SdValue {
    SdOut<SdPortInt> SdPort;     // the current state
    SdOut<SdPortInt> LastSdPort; // never set
    SdOut<SdPortInt> Duration;
    SD_NODE(SdGetCombatFsm, SdValue, SdPort, LastSdPort, Duration)

    SdLink Execute(const SdContext& context) override {
        const CombatFsm* fsm = context.F.TryGet<CombatFsm>(context.Entity);
        if (!fsm) return {};
        SdPort = int32_t(fsm->State);
        Duration = fsm->Duration;
        return Next;
    }
};

// CombatFsm.Duration if the entity is in the given combat state, else -1.
struct SdGetStateDuration : SdValue {
    SdOut<SdPortInt> Duration;
    CombatState State{};
    SD_NODE(SdGetStateDuration, SdValue, Duration, State)

    void Do(const SdContext& context) override {
        const CombatFsm* fsm = context.F.TryGet<CombatFsm>(context.Entity);
        Duration = fsm && fsm->State == State ? fsm->Duration : -1;
    }
};

struct SdGetCurrSpeed : SdValue {
    SdOut<SdPortFP> Speed;
    SD_NODE(SdGetCurrSpeed, SdValue, Speed)
    void Do(const SdContext& context) override { Speed = context.F.Get<Movable>(context.Entity).CurrMaxMoveSpeed; }
};

// Throws if the target has no AbilityContainer.
struct SdGetAbility : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Layer, MaxLayer;
    SdOut<SdPortFP> Range, BaseRange; // with and without the range added by aiming
    SdOut<SdPortInt> AbilityId;
    SD_NODE(SdGetAbility, SdValue, Target, Layer, MaxLayer, Range, BaseRange, AbilityId)

    void Do(const SdContext& context) override {
        const AbilityContainer& ability = context.F.Get<AbilityContainer>(Target.Or(context.Entity));
        Layer = ability.CurLayer;
        MaxLayer = ability.MaxLayer;
        Range = ability.CurrRange;
        BaseRange = ability.Range;
        AbilityId = ability.Id;
    }
};

// The first buff with the id.
struct SdGetBuff : SdValue {
    SdIn<SdPortInt> BuffId;
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> BuffInstId;
    SdOut<SdPortEntity> Source;
    SD_NODE(SdGetBuff, SdValue, BuffId, Target, BuffInstId, Source)

    void Do(const SdContext& context) override {
        int32_t found = 0;
        EntityHandle source;
        if (const BuffContainer* container = context.F.TryGet<BuffContainer>(Target.Or(context.Entity)))
            for (auto [instId, buff] : context.F.Resolve(container->BuffDict))
                if (buff.BuffId == BuffId.Value()) {
                    found = instId;
                    source = buff.Source;
                    break;
                }
        BuffInstId = found;
        Source = source;
    }
};

struct SdGetFalling : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> FallingId;
    SD_NODE(SdGetFalling, SdValue, Target, FallingId)

    void Do(const SdContext& context) override {
        const Falling* falling = context.F.TryGet<Falling>(Target.Or(context.Entity));
        FallingId = falling ? falling->FallingId : 0;
    }
};

// Amount of a kind of prop in the backpack. Weapons and tactical props aren't counted.
struct SdGetProp : SdValue {
    SdIn<SdPortEntity> Target;
    PropType Type = PropType::BulletBag;
    SdOut<SdPortInt> Count;
    SD_NODE(SdGetProp, SdValue, Target, Type, Count)

    void Do(const SdContext& context) override { Count = CountOf(context.F, Target.Or(context.Entity)); }
    int32_t CountOf(const Frame& frame, EntityHandle target) const {
        const Knapsack* knapsack = frame.TryGet<Knapsack>(target);
        if (!knapsack) return 0;
        switch (Type) {
        case PropType::Any:
        case PropType::Weapon:
        case PropType::Tactical:
            return 0;
        case PropType::BulletBag:
            return knapsack->BulletBagVal;
        case PropType::BloodBottleVolume: {
            const ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(target);
            return bottle ? bottle->BloodVolume : 0;
        }
        case PropType::TacVolume:
            return knapsack->TacVal;
        }
        throw common::ArgumentOutOfRangeError("Type");
    }
};

// Table data of a weapon; default: the current weapon.
struct SdGetWeaponData : SdValue {
    SdIn<SdPortInt> WeaponId;
    SdOut<SdPortInt> BallisticNum, HarmVal;
    SdOut<SdPortInt> IsSingle; // 0: automatic fire while the trigger is held
    SD_NODE(SdGetWeaponData, SdValue, WeaponId, BallisticNum, HarmVal, IsSingle)

    void Do(const SdContext& context) override {
        int32_t id = WeaponId ? WeaponId.Value() : WeaponUtils::Weapon(context.F, context.Entity).WeaponId;
        const WeaponData& data = WeaponConfig::GetData(id);
        BallisticNum = data.BallisticNum;
        HarmVal = data.HarmVal;
        IsSingle = data.OptType == WeaponOptType::Continuation ? 0 : 1;
    }
};

// The current weapon, with all modifiers applied.
struct SdGetWeaponInst : SdValue {
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> BulletNum, ConsumeBulletNum, ClipSize, HarmVal, ReloadTime;
    SdOut<SdPortFP> Range;
    SD_NODE(SdGetWeaponInst, SdValue, Target, BulletNum, ConsumeBulletNum, ClipSize, HarmVal, ReloadTime, Range)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.Or(context.Entity);
        const WeaponInst& weapon = WeaponUtils::Weapon(context.F, target);
        BulletNum = weapon.BulletNum;
        ConsumeBulletNum = weapon.ConsumeBulletNum;
        ClipSize = weapon.ClipSize;
        HarmVal = weapon.HarmVal;
        ReloadTime = weapon.ReloadTime;
        if (Range) Range = weapon.IsNull() ? FixedNum() : WeaponConfig::GetRange(context.F, target);
    }
};

// If the entity has no weapons, the outputs keep their values.
struct SdGetWeaponTick : SdValue {
    SdOut<SdPortInt> AimTime, LastAttackTic, LastSwitchTic;
    SdOut<SdPortFP> CacheAttackTime, AttackInterval;
    SD_NODE(SdGetWeaponTick, SdValue, AimTime, LastAttackTic, LastSwitchTic, CacheAttackTime, AttackInterval)

    void Do(const SdContext& context) override {
        const WeaponContainer* container = context.F.TryGet<WeaponContainer>(context.Entity);
        if (!container) return;
        AimTime = container->AimTime;
        LastAttackTic = container->LastAttackTick;
        LastSwitchTic = container->LastSwitchTick;
        CacheAttackTime = container->CacheAttackTime;
        AttackInterval = WeaponUtils::Weapon(*container).AttackInterval;
    }
};

} // namespace
} // namespace sim::nodes
