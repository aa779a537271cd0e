#include "sim/combat/combat_utils_harm.h"

#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/pursuit.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/damageable_system.h"
#include "sim/combat/filter_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/entity_state.h"
#include "sim/model/kda.h"
#include "sim/model/obstacle.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/avatar_config.h"

namespace sim {
namespace {

constexpr int32_t RevealTicks = 30;
enum HealthKind { Health = 0, ReplyHealth = 1, Armor = 2 }; // values of SdHealthChangeEvent

// Shows the damage as a number above the target.
void ShowHarm(Frame& frame, EntityHandle target, const HarmInfo& harmInfo, RecoverType type, int32_t val) {
    EntityCommandBufferSystem::PushEvent<EventAvatarPropertyChange>(
        frame, harmInfo.SourceEntity, target, type, -val, harmInfo.IsExtra, harmInfo.Source, RecoverSource::Any);
}

int32_t TakeFrom(int32_t& pool, int32_t val) {
    int32_t taken = std::max(0, std::min(val, pool));
    pool -= taken;
    return taken;
}

int32_t TakeArmor(Frame& frame, EntityHandle target, Damageable& d, int32_t val) {
    int32_t taken = TakeFrom(d.Armor, val);
    if (taken > 0) SdHealthChangeEvent::Execute(frame, target, HealthKind::Armor);
    return taken;
}

int32_t TakeReplyHealth(Frame& frame, EntityHandle target, Damageable& d, int32_t val) {
    int32_t taken = std::min(val, d.ReplyHealth);
    // Health and reply health together must not fall below LockHealth.
    if (int32_t gap = d.LockHealth - d.Health; gap > 0 && d.ReplyHealth - taken < gap) taken = d.ReplyHealth - gap;
    if (taken < 1) return 0;
    d.ReplyHealth -= taken;
    SdHealthChangeEvent::Execute(frame, target, HealthKind::ReplyHealth);
    DamageableSystem::UpdateNextReplyHealthTick(frame, target);
    return taken;
}

int32_t TakeHealth(Frame& frame, EntityHandle target, Damageable& d, int32_t val) {
    int32_t taken = std::min({val, d.Health, d.Health - d.LockHealth});
    if (taken < 1) return 0;
    d.Health -= taken;
    SdHealthChangeEvent::Execute(frame, target, HealthKind::Health);
    DamageableSystem::UpdateNextReplyHealthTick(frame, target);
    return taken;
}

// Stores who gets the kill if the target dies. Poison and other damage without an avatar as its source doesn't replace
// an attacker who hit the target recently.
void UpdateKiller(Frame& frame, EntityHandle target, const HarmInfo& harmInfo) {
    const KdaRecord* record = frame.TryGet<KdaRecord>(target);
    if (!record) return;
    bool isKept = record->Killer && record->Killer != harmInfo.SourceEntity &&
                  !frame.Has<Avatar>(harmInfo.SourceEntity) && record->MarkKillerTick != 0 &&
                  frame.Number() - record->MarkKillerTick <= AvatarConfig::HarmKeepTick1;
    if (!isKept) KdaRecordSystem::SetKiller(frame, target, harmInfo);
}

// Before the fight begins, players may try out weapons, but characters take no damage.
bool IsSafe(Frame& frame, EntityHandle target) {
    return FrameExtensions::BeforeFight(frame) && (frame.Has<Avatar>(target) || frame.Has<Npc>(target));
}

} // namespace

namespace CombatUtils {

HarmInfo CreateHarm(Frame& frame, EntityHandle source, int32_t val, HarmSource harmSource, bool isExtra,
                    WeaponHarmType weaponHarmType) {
    HarmInfo harm;
    harm.Source = harmSource;
    harm.Val = val;
    harm.IsExtra = isExtra;
    harm.WeaponHarmType = weaponHarmType;
    harm.SourceEntity = source;
    return UpdateHarmInfo(frame, FilterUtils::ExecuteHarmFilter(frame, source, harm, UseState::Create),
                          UseState::Create);
}

HarmInfo UpdateHarmInfo(Frame& frame, HarmInfo harmInfo, UseState state) {
    EntityHandle source = harmInfo.SourceEntity;
    auto read = [&](const std::string& key) {
        if (key.empty()) return FixedNum();
        FixedNum value = StateDevSystem::GetKeepVar(frame, source, SdGraphConfig::GetVarKey(key));
        if (value == 0) return value;
        SdGameEvent::ExecuteEvent(frame, source, key, false);
        harmInfo.IsExtra = true;
        return value;
    };
    if (frame.Has<StateDevContainer>(source))
        for (const ExtraHarmKeyData& data : SdGraphConfig::GetExtraHarmKeys()) {
            if (data.HarmSource != HarmSource::Any && data.HarmSource != harmInfo.Source) continue;
            if (data.State != UseState::Any && data.State != state) continue;
            FixedNum fixedValue = read(data.FixedValueKey);
            FixedNum ratio = read(data.RatioKey);
            FixedNum correctedValue = read(data.CorrectedValueKey);
            harmInfo.Val = CombatFilterUtils::GetValueByFormula(harmInfo.Val, fixedValue, ratio, correctedValue);
        }
    harmInfo.Val = std::max(1, harmInfo.Val);
    return harmInfo;
}

int32_t ReceiveDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration, int32_t key,
                      bool withoutFilter) {
    EntityHandle source = harmInfo.SourceEntity;
    if (FrameExtensions::InEnd(frame) || !frame.Exists(source) || !frame.Has<Damageable>(target) ||
        StateOf(frame, target) == CombatState::Death || (!withoutFilter && IsSafe(frame, target)))
        return 0;
    AvatarThreadSystem::OpenManifest(frame, target, RevealTicks);
    if (harmInfo.Source != HarmSource::Poison) {
        if (frame.Has<Avatar>(target))
            CombatFsmUtils::CheckInBattle(frame, source, target, true, true);
        else if (frame.Has<Npc>(target))
            CombatFsmUtils::CheckInBattle(frame, source, target, true, false);
    }
    if (frame.Has<Avatar>(source)) DamageableSystem::UpdateNextReplyHealthTick(frame, source);
    if (!withoutFilter) {
        harmInfo = FilterUtils::ExecuteHarmFilter(frame, target, harmInfo, UseState::Receive);
        if (KdaRecordSystem::CheckRepetitionHarm(frame, target, source, key)) return 0;
    }
    return DealDamage(frame, target, harmInfo, duration, key);
}

int32_t DealDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration, int32_t key) {
    Damageable* d = frame.TryGet<Damageable>(target);
    if (!d || harmInfo.Val < 1 || d->InvincibleTime > 0) return 0;
    EntityHandle source = harmInfo.SourceEntity;
    CombatState state = StateOf(frame, target);
    bool isDown = state == CombatState::Fall || state == CombatState::Ghost;

    int32_t armor = isDown ? 0 : TakeArmor(frame, target, *d, harmInfo.Val);
    int32_t afterArmor = harmInfo.Val - armor;
    int32_t replyHealth = isDown ? 0 : TakeReplyHealth(frame, target, *d, afterArmor);
    int32_t left = afterArmor - replyHealth;

    if (d->IsResistDamage) { // shows the amount that was resisted
        if (replyHealth > 0)
            ShowHarm(frame, target, harmInfo, RecoverType::Health, left);
        else if (armor > 0)
            ShowHarm(frame, target, harmInfo, RecoverType::BaseArmor, afterArmor);
        AICoreSystem::OnEntityDamaged(frame, target, source, harmInfo);
        KdaRecordSystem::AddHarmInfo(frame, source, target, harmInfo, duration, key, false);
        return armor + replyHealth;
    }

    int32_t taken = 0;
    if (isDown) {
        if (Avatar* avatar = frame.TryGet<Avatar>(target))
            taken = TakeFrom(state == CombatState::Fall ? avatar->FallHealth : avatar->GhostHealth, left);
    } else {
        int32_t health = TakeHealth(frame, target, *d, left);
        taken = armor + replyHealth + health;
        if (replyHealth + health > 0)
            ShowHarm(frame, target, harmInfo, RecoverType::Health, taken);
        else if (armor > 0)
            ShowHarm(frame, target, harmInfo, RecoverType::BaseArmor, armor);
    }
    harmInfo.Val = taken;
    EntityCommandBufferSystem::PushEvent<EventCauseHarm>(frame, target, harmInfo);
    KdaRecordSystem::AddHarmInfo(frame, source, target, harmInfo, duration, key, isDown || d->WithoutKda);
    SdSufferHarmEvent::ExecuteEvent(frame, target, source, harmInfo);
    SdReceiveHarmEvent::ExecuteEvent(frame, target, source, harmInfo);
    AICoreSystem::OnEntityDamaged(frame, target, source, harmInfo);
    if (!source || source == target) return taken;

    const Obstacle* obstacle = frame.TryGet<Obstacle>(target);
    if (d->Health == 0 && obstacle && obstacle->type == ObstacleType::Damageable)
        CommonUtils::Remove(frame, target, source);
    else
        UpdateKiller(frame, target, harmInfo);
    return taken;
}

RecoverInfo CreateRecover(ThreadFrameView frame, EntityHandle source, const RecoverInfo& recoverInfo) {
    return FilterUtils::ExecuteRecoverFilter(frame, source, recoverInfo, UseState::Create);
}

void ReceiveRecover(ThreadFrameView frame, EntityHandle source, EntityHandle entity, RecoverInfo recoverInfo,
                    bool withOutFilter) {
    if (!withOutFilter) recoverInfo = FilterUtils::ExecuteRecoverFilter(frame, entity, recoverInfo, UseState::Receive);
    int32_t val = recoverInfo.Val;
    if ((recoverInfo.Type == RecoverType::FallHealth) != (val < 0)) return;
    Damageable* d = frame->TryGet<Damageable>(entity);
    Avatar* avatar = frame->TryGet<Avatar>(entity);

    auto show = [&](int32_t shown) {
        EntityCommandBufferSystem::PushEvent<EventAvatarPropertyChange>(
            frame, entity, entity, recoverInfo.Type, shown, Bool32(false), HarmSource::Any, recoverInfo.Source);
    };
    auto fill = [&](int32_t& value, int32_t max, HealthKind kind) { // returns the amount added
        if (value >= max) return 0;
        int32_t added = std::min(val, max - value);
        value += added;
        if (recoverInfo.Type == RecoverType::Health) KdaRecordSystem::AddTreatVal(frame, source, added);
        show(added);
        SdHealthChangeEvent::Execute(*frame, entity, kind);
        return added;
    };
    auto change = [&](int32_t& value, int32_t max) {
        value = std::max(0, std::min(value + val, max));
        show(val);
    };

    switch (recoverInfo.Type) {
    case RecoverType::Health:
        if (!d) return;
        if (int32_t rest = val - fill(d->Health, d->MaxHealth, HealthKind::Health); rest > 0)
            ReceiveRecover(frame, source, entity, {rest, recoverInfo.Source, RecoverType::ReplyHealth}, true);
        return;
    case RecoverType::BaseArmor:
        if (d) fill(d->Armor, d->MaxArmor, HealthKind::Armor);
        return;
    case RecoverType::ReplyHealth:
        if (d) fill(d->ReplyHealth, d->MaxReplyHealth, HealthKind::ReplyHealth);
        return;
    case RecoverType::FallHealth:
        if (avatar) change(avatar->FallHealth, AvatarConfig::GetAvatarData(avatar->AvatarId).FallHealth);
        return;
    case RecoverType::Vigor:
        if (avatar) change(avatar->Vigor, avatar->MaxVigor);
        return;
    case RecoverType::GhostHealth:
        if (avatar) change(avatar->GhostHealth, AvatarConfig::GetAvatarData(avatar->AvatarId).GhostHealth);
        return;
    case RecoverType::Armor: // nothing restores it yet
        return;
    }
}

} // namespace CombatUtils
} // namespace sim
