#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/damageable_system.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"

// Graph nodes that create and apply damage and recovery, and set health and armour directly.
namespace sim::nodes {
namespace {

struct SdCreatHarm : SdAction {
    sim::HarmSource HarmSource{};
    sim::WeaponHarmType WeaponHarmType{};
    int32_t Val = 0;
    bool IsExtra = false;
    SdIn<SdPortInt> HarmVal;
    SdIn<SdPortEntity> Source;
    SdOut<SdPortObj<sim::HarmInfo>> HarmInfo;
    SD_NODE(SdCreatHarm, SdAction, HarmSource, WeaponHarmType, Val, IsExtra, HarmVal, Source, HarmInfo)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreatHarm Execute");
        HarmInfo = CombatUtils::CreateHarm(context.F, Source.OrIfNone(context.Entity), HarmVal.Or(Val), HarmSource,
                                           IsExtra, WeaponHarmType);
    }
};

struct SdChangeHarmInfo : SdAction {
    UseState State{};
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdOut<SdPortObj<sim::HarmInfo>> OutHarmInfo;
    SD_NODE(SdChangeHarmInfo, SdAction, State, HarmInfo, OutHarmInfo)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeHarmInfo Execute");
        OutHarmInfo = CombatUtils::UpdateHarmInfo(context.F, HarmInfo.Value(), State);
    }
};

struct SdCauseHarm : SdAction {
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdIn<SdPortEntity> Target;
    bool UseExtraHarm = false;
    int32_t Duration = 0; // ticks in which further damage with the same key and source is ignored
    int32_t Key = 0;
    SdIn<SdPortInt> InputKey;
    SD_NODE(SdCauseHarm, SdAction, HarmInfo, Target, UseExtraHarm, Duration, Key, InputKey)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCauseHarm Execute");
        sim::HarmInfo harm = HarmInfo.Value();
        if (UseExtraHarm) harm = CombatUtils::UpdateHarmInfo(context.F, harm, UseState::Receive);
        CombatUtils::ReceiveDamage(context.F, Target.OrIfNone(context.Entity), harm, Duration, InputKey.Or(Key));
    }
};

struct SdCreatRecover : SdAction {
    sim::RecoverSource RecoverSource{};
    sim::RecoverType RecoverType{};
    SdNeeded<SdPortInt> Val;
    SdIn<SdPortEntity> Source;
    SdOut<SdPortObj<sim::RecoverInfo>> RecoverInfo;
    SD_NODE(SdCreatRecover, SdAction, RecoverSource, RecoverType, Val, Source, RecoverInfo)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreatRecover Execute");
        RecoverInfo = CombatUtils::CreateRecover(context.F, Source.OrIfNone(context.Entity),
                                                 {Val.Value(), RecoverSource, RecoverType});
    }
};

struct SdReceiveRecover : SdAction {
    SdNeeded<SdPortObj<sim::RecoverInfo>> RecoverInfo;
    SdIn<SdPortEntity> Source;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdReceiveRecover, SdAction, RecoverInfo, Source, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdReceiveRecover Execute");
        CombatUtils::ReceiveRecover(context.F, Source.OrIfNone(context.Entity), Target.OrIfNone(context.Entity),
                                    RecoverInfo.Value(), false);
    }
};

struct SdKillTarget : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdKillTarget, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdKillTarget Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        HarmInfo harm;
        harm.Val = 10'000'000;
        bool isOther = target != context.Entity;
        // An entity that kills itself gets no credit for the kill.
        harm.Source = isOther ? HarmSource::Base : HarmSource::Poison;
        harm.SourceEntity = isOther ? context.Entity : context.F.Global()->PoisonCircleEntity;
        CombatUtils::ReceiveDamage(context.F, target, harm);
    }
};

// Sets the current health. Health below 1 and negative ReplyHealth: unchanged.
struct SdSetDamage : SdAction {
    int32_t Health = 0;
    int32_t ReplyHealth = 0;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdSetDamage, SdAction, Health, ReplyHealth, Target)

    void Do(const SdContext& context) override {
        Damageable* target = context.F.TryGet<Damageable>(Target.OrIfNone(context.Entity));
        if (!target) return;
        if (Health > 0) target->Health = std::min(Health, target->MaxHealth);
        if (ReplyHealth >= 0) target->ReplyHealth = std::min(ReplyHealth, target->MaxReplyHealth);
    }
};

// Sets current and maximum health. Negative values: unchanged.
struct SdSetHealth : SdAction {
    SdIn<SdPortEntity> Target;
    int32_t Health = 0;
    SdIn<SdPortInt> InputHealth;
    int32_t MaxHealth = 0;
    SdIn<SdPortInt> InputMaxHealth;
    int32_t ReplyHealth = 0;
    SdIn<SdPortInt> InputReplyHealth;
    int32_t MaxReplyHealth = 0;
    SdIn<SdPortInt> InputMaxReplyHealth;
    SD_NODE(SdSetHealth, SdAction, Target, Health, InputHealth, MaxHealth, InputMaxHealth, ReplyHealth,
            InputReplyHealth, MaxReplyHealth, InputMaxReplyHealth)

    void Do(const SdContext& context) override {
        EntityHandle entity = Target.OrIfNone(context.Entity);
        Damageable* target = context.F.TryGet<Damageable>(entity);
        if (!target) return;
        int32_t maxHealth = InputMaxHealth.Or(MaxHealth), health = InputHealth.Or(Health);
        int32_t maxReply = InputMaxReplyHealth.Or(MaxReplyHealth), reply = InputReplyHealth.Or(ReplyHealth);
        if (maxHealth >= 0) target->MaxHealth = std::max(1, maxHealth);
        if (health >= 0) target->Health = std::max(1, std::min(health, target->MaxHealth));
        if (maxReply >= 0) target->MaxReplyHealth = maxReply;
        if (reply >= 0) target->ReplyHealth = std::max(0, std::min(reply, target->MaxReplyHealth));
        if (reply > 0 && maxReply > 0) DamageableSystem::UpdateNextReplyHealthTick(context.F, entity);
    }
};

// Sets a minimum that damage can't reduce the health below, and raises the current health to it. Negative: the current
// health.
struct SdLockHealth : SdAction {
    int32_t Health = 0;
    SdIn<SdPortInt> InputHealth;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdLockHealth, SdAction, Health, InputHealth, Target)

    void Do(const SdContext& context) override {
        Damageable* target = context.F.TryGet<Damageable>(Target.OrIfNone(context.Entity));
        if (!target) return;
        int32_t now = target->Health + target->ReplyHealth, locked = InputHealth.Or(Health);
        if (locked < 0) locked = now;
        target->LockHealth = locked;

        const CombatFsm* fsm = context.F.TryGet<CombatFsm>(context.Entity);
        CombatState state = fsm ? fsm->State : CombatState::Idle;
        if (state == CombatState::Fall || state == CombatState::Death || state == CombatState::Ghost || now >= locked)
            return;
        int32_t health = locked - target->ReplyHealth;
        if (health > target->MaxHealth) {
            health = target->MaxHealth;
            target->ReplyHealth = std::min(target->MaxReplyHealth, locked - health);
        }
        target->Health = health;
    }
};

struct SdEmptyBaseArmor : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdEmptyBaseArmor, SdAction, Target)

    void Do(const SdContext& context) override {
        Damageable* target = context.F.TryGet<Damageable>(Target.OrIfNone(context.Entity));
        if (!target || target->Armor <= 0) return;
        target->Armor = 0;
        SdHealthChangeEvent::Execute(context.F, context.Entity, 2); // raised for the entity that runs the graph
    }
};

} // namespace
} // namespace sim::nodes
