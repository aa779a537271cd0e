#include "sim/combat/weapon_utils.h"

#include "common/format.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_signals_utils.h"
#include "sim/combat/filter_utils.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/prop.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::WeaponUtils {
namespace {

using EntityCommandBufferSystem::PushEvent;

constexpr WeaponInst Empty;

// The weapon as a prop, to drop it or to return it to the caller.
PropInst PropOf(int32_t id, const WeaponInst& weapon) {
    return {.PropId = id, .SkinId = weapon.SkinId, .Value = weapon.BulletNum};
}
PropInst DropReplaced(Frame& frame, EntityHandle entity, const PropInst& prop, bool sceneCreate) {
    if (sceneCreate) PropNodeUtils::AvatarCreateProp(frame, entity, prop, {});
    return prop;
}

// Puts a weapon into a slot that isn't in hand: no weapon is drawn and no state graph started.
PropInst PutInSlot(Frame& frame, EntityHandle entity, WeaponContainer& container, int32_t index, WeaponInst weapon,
                   bool sceneCreate) {
    WeaponInst& slot = *Slot(container, index);
    WeaponInst old = slot;
    weapon.Index = index;
    slot = weapon;
    if (old.IsNull() || !sceneCreate) return {};
    return DropReplaced(frame, entity, PropOf(old.WeaponId, old), true);
}

bool IsExtraWeapon(Frame& frame, EntityHandle entity, int32_t index) {
    const ExtraWeaponContainer* extra = frame.TryGet<ExtraWeaponContainer>(entity);
    return extra && extra->IsExtra && extra->WeaponIndex == index;
}

PropInst AddToChosenSlot(Frame& frame, EntityHandle entity, WeaponContainer& container, const WeaponInst& weapon,
                         bool sceneCreate) {
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    auto sameKind = [&](int32_t index) {
        return WeaponConfig::GetData(Slot(container, index)->WeaponId).KId == data.KId;
    };
    auto higher = [&](int32_t index) {
        return data.KLevel > WeaponConfig::GetData(Slot(container, index)->WeaponId).KLevel;
    };
    auto replace = [&](int32_t index) {
        if (!IsExtraWeapon(frame, entity, index)) return ReplaceWeapon(frame, entity, index, weapon, sceneCreate);
        OutExtraWeapon(frame, entity); // first, or the new weapon would replace the temporary one
        return AddToChosenSlot(frame, entity, container, weapon, sceneCreate);
    };
    auto putInto = [&](int32_t index) { return PutInSlot(frame, entity, container, index, weapon, sceneCreate); };

    bool first = !container.First.IsNull(), second = !container.Second.IsNull();
    if (!first && !second) return replace(1);
    if (!first) return sameKind(2) ? replace(2) : putInto(1);
    if (!second) return sameKind(1) ? replace(1) : putInto(2);
    int32_t held = container.CurIndex;
    if (held == 0) return replace(container.LastIndex == 0 ? 1 : container.LastIndex);
    int32_t other = 3 - held;
    if (sameKind(held) && higher(held)) return replace(held);
    if (sameKind(other) && higher(other)) return putInto(other);
    return replace(held);
}

void StartGraphs(Frame& frame, EntityHandle entity, WeaponContainer& container, int32_t weaponId) {
    frame.Resolve(container.Graphs).Clear();
    for (int32_t graphId : WeaponConfig::GetData(weaponId).GraphIds)
        if (int32_t instId = StateDevSystem::AddStateDev(frame, entity, graphId, 0))
            frame.Resolve(container.Graphs).Add(instId);
}

void DefaultPrice(int32_t& cost, int32_t& targetLevel) {
    if (cost == 0) cost = WeaponConfig::UpgradeWeaponCost1;
    if (targetLevel == 0) targetLevel = WeaponConfig::UpgradeWeaponLevel1;
}

} // namespace

void UpdateWeapon(ThreadFrameView frame, EntityHandle entity, const WeaponInst& weaponInst) {
    WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    WeaponInst* slot = container ? Slot(*container, weaponInst.Index) : nullptr;
    if (!slot) return;
    *slot = weaponInst;
    if (slot->BulletNum == slot->ClipSize) slot->ReplenishBulletNum = 0;
}

bool HasWeapon(ThreadFrameView frame, EntityHandle entity, int32_t weaponId) {
    const WeaponContainer& c = frame->Get<WeaponContainer>(entity);
    return c.Default.WeaponId == weaponId || c.First.WeaponId == weaponId || c.Second.WeaponId == weaponId;
}

int32_t WeaponCount(ThreadFrameView frame, EntityHandle entity) {
    const WeaponContainer* c = frame->TryGet<WeaponContainer>(entity);
    return c ? 1 + !c->First.IsNull() + !c->Second.IsNull() : 0;
}

bool WeaponIsCurrent(const WeaponInst& weapon, int32_t index) { return weapon.Index == index; }

WeaponInst CreateWeaponInst(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum) {
    int32_t level = frame.Get<WeaponContainer>(entity).ExtraLevel;
    const WeaponData& data = WeaponConfig::GetData(WeaponConfig::GetExtraLevel(weaponId, level));
    WeaponInst inst{.BaseWeaponId = weaponId,
                    .BulletNum = data.BulletNum,
                    .ClipSize = data.ClipSize,
                    .ConsumeBulletNum = data.ConsumeBulletNum,
                    .DelayReduceAttackTick = data.DelayReduceAttackTick,
                    .HarmVal = data.HarmVal,
                    .Index = 0,
                    .PreheatTime = data.PreheatTime,
                    .ReloadTime = data.ReloadTime,
                    .SkinId = skinId,
                    .SwitchInTime = data.SwitchInTime,
                    .SwitchOutTime = data.SwitchOutTime,
                    .WeaponId = data.Id,
                    .AssistWidth = data.AssistWidth,
                    .AttackInterval = data.AttackInterval,
                    .AttackOffsetAngle = data.AttackOffsetAngle,
                    .BulletExtraRange = data.BulletExtraRange,
                    .BulletRange = data.BulletRange,
                    .BulletSpeed = data.BulletSpeed,
                    .BulletWidth = data.BulletWidth,
                    .MaxAttackOffsetAngle = data.MaxAttackOffsetAngle,
                    .MoveOffsetAngle = data.MoveOffsetAngle,
                    .OffsetAngle = data.OffsetAngle,
                    .RangeThreshold = data.RangeThreshold,
                    .ReduceAttackOffsetAngle = data.ReduceAttackOffsetAngle,
                    .ReduceSpeed = data.ReduceSpeed,
                    .ReloadReduceSpeed = data.ReloadReduceSpeed,
                    .RepelForce = data.RepelForce,
                    .ReplenishBulletNum = 0,
                    .ReplenishEndTick = 0,
                    .ViewHeight = data.ViewHeight};
    if (const Avatar* avatar = frame.TryGet<Avatar>(entity)) {
        FixedNum bonus = AvatarLevelConfig::GetAvatarWeaponHarmVal(avatar->AvatarId, avatar->Level, data.WeaponIlk);
        inst.HarmVal = CombatFilterUtils::GetValueByFormula(data.HarmVal, 0, bonus, 0);
    }
    FilterUtils::UpdateWeaponWithFilter(frame, entity, inst);
    bool full = bulletNum == -1 || bulletNum == data.ClipSize || bulletNum >= inst.ClipSize;
    inst.BulletNum = full ? inst.ClipSize : bulletNum;
    return inst;
}

bool InitDefaultWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    if (!container.Default.IsNull()) return false;
    container.Default = CreateWeaponInst(frame, entity, weaponId, skinId, bulletNum);
    container.CurIndex = container.LastIndex = 0;
    PushEvent<EventPropChange>(frame, entity, PropType::Weapon, container.Default.BulletNum,
                               container.Default.WeaponId);
    return SwitchInWeapon(frame, entity, container.Default, 0);
}

PropInst AddWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum,
                   bool sceneCreate, int32_t targetIndex, bool isUpgrade) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    if (container.Default.IsNull()) {
        InitDefaultWeapon(frame, entity, weaponId, skinId, bulletNum);
        return {};
    }
    WeaponInst weapon = CreateWeaponInst(frame, entity, weaponId, skinId, bulletNum);
    if (targetIndex == -1) return AddToChosenSlot(frame, entity, container, weapon, sceneCreate);

    int32_t index = targetIndex;
    if (index == 0) index = container.CurIndex == 0 ? container.LastIndex : container.CurIndex;
    if (isUpgrade && (index == 1 || index == 2) && index != container.CurIndex)
        return PutInSlot(frame, entity, container, index, weapon, sceneCreate);
    if (index == 0) {
        if (container.First.IsNull() && container.Second.IsNull())
            throw common::Error(
                common::Format("自动拾取武器有误 aaa  {0}__{1}", container.CurIndex, container.LastIndex));
        index = container.First.IsNull() ? 2 : 1;
    }
    return ReplaceWeapon(frame, entity, index, weapon, sceneCreate);
}

PropInst ReplaceWeapon(Frame& frame, EntityHandle entity, int32_t index, WeaponInst weapon, bool sceneCreate) {
    if (index != 1 && index != 2) return {};
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    WeaponInst& slot = *Slot(container, index);
    WeaponInst old = slot;
    int32_t held = container.CurIndex;
    SwitchOutWeapon(frame, entity, old.IsNull() ? Weapon(container) : old);
    container.LastIndex = old.IsNull() ? held : 0;

    weapon.Index = index;
    slot = weapon;
    container.CurIndex = index;
    SwitchInWeapon(frame, entity, weapon, old.WeaponId);
    return old.IsNull() ? PropInst() : DropReplaced(frame, entity, PropOf(old.BaseWeaponId, old), sceneCreate);
}

bool RemoveWeapon(Frame& frame, EntityHandle entity, int32_t index, bool sceneCreate) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    if ((index != 1 && index != 2) || Slot(container, index)->IsNull()) return false;
    if (sceneCreate && IsExtraWeapon(frame, entity, index)) { // temporary weapons can't be dropped
        OutExtraWeapon(frame, entity);
        return true;
    }
    WeaponInst removed = *Slot(container, index);
    if (container.CurIndex == index) {
        const WeaponInst& other = *Slot(container, 3 - index);
        WeaponInst next = other.IsNull() ? container.Default : other;
        SwitchOutWeapon(frame, entity, removed);
        container.CurIndex = next.Index;
        container.LastIndex = 0;
        SwitchInWeapon(frame, entity, next, removed.WeaponId);
    }
    *Slot(container, index) = {};
    if (sceneCreate) PropNodeUtils::AvatarCreateProp(frame, entity, PropOf(removed.BaseWeaponId, removed), {});
    PushEvent<EventPropChange>(frame, entity, PropType::Weapon, -removed.BulletNum, removed.BaseWeaponId);
    return true;
}

int32_t GetSwitchIndex(ThreadFrameView frame, EntityHandle entity, int32_t index) {
    const WeaponContainer& c = frame->Get<WeaponContainer>(entity);
    if (index != -1) return index == c.CurIndex ? 0 : index;
    bool first = !c.First.IsNull(), second = !c.Second.IsNull();
    if (c.CurIndex != 0) return first && !(c.CurIndex == 1 && second) ? 1 : 2;
    // The weapon held before may be gone.
    if (Weapon(c, c.LastIndex).IsNull()) return first ? 1 : second ? 2 : 0;
    return c.LastIndex;
}

const WeaponInst& GetSwitchTargetWeapon(ThreadFrameView frame, EntityHandle entity) {
    const WeaponContainer& container = frame->Get<WeaponContainer>(entity);
    return container.SwitchIndex < 0 ? Empty : Weapon(container, container.SwitchIndex);
}

bool SwitchOutWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon) {
    int32_t index = weapon.Index; // copied: state graphs may change the slot
    RemoveWeaponGraphIds(frame, entity, weapon);
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    container.AttackOffsetAngle = 0;
    container.LastScatterIndex = -1;
    container.LastSwitchTick = frame.Number();
    container.LastIndex = index;
    return true;
}

bool SwitchInWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon, int32_t previousId) {
    int32_t weaponId = weapon.WeaponId;
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    StartGraphs(frame, entity, container, weaponId);
    container.AttackOffsetAngle = 0;
    container.LastScatterIndex = -1;
    container.LastSwitchTick = frame.Number();
    ResetWeaponDirection(container);
    container.LastAttackTick = 0;
    CombatSignalsUtils::OnSwitchWeapon(frame, entity, weaponId, SwitchWeaponType::In);
    PushEvent<EventSwitchWeapon>(frame, entity, weaponId, previousId);
    return true;
}

void AddWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon) {
    StartGraphs(frame, entity, frame.Get<WeaponContainer>(entity), weapon.WeaponId);
}

void RemoveWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon) {
    CombatSignalsUtils::OnSwitchWeapon(frame, entity, weapon.WeaponId, SwitchWeaponType::Out);
    auto graphs = frame.Resolve(frame.Get<WeaponContainer>(entity).Graphs);
    for (int i = 0; i < graphs.Count(); ++i) StateDevSystem::RemoveStateDevByInstId(frame, entity, graphs[i]);
    graphs.Clear();
}

void ResetWeaponDirection(WeaponContainer& container) {
    container.LastAimDirection = container.LastAttackDirection = {};
}

bool CheckCanUpgradeWeapon2(ThreadFrameView frame, EntityHandle entity, int32_t cost, int32_t index,
                            int32_t targetLevel) {
    DefaultPrice(cost, targetLevel);
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!knapsack || !knapsack->CanUpgradeWeapon) return false;
    const WeaponInst& weapon = Weapon(frame, entity, index);
    if (weapon.Index == 0) return false;
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    return targetLevel != data.KLevel && WeaponConfig::HasWeaponData(data.KId * 10 + targetLevel) &&
           knapsack->BulletBagVal >= cost;
}

bool CheckCanUpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                           bool mustInIdle) {
    if (!CheckCanUpgradeWeapon2(frame, entity, cost, index, targetLevel)) return false;
    return !mustInIdle || IsIn(frame, entity, CombatState::Idle);
}

bool UpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                   bool mustInIdle) {
    DefaultPrice(cost, targetLevel);
    const WeaponContainer* container = frame.TryGet<WeaponContainer>(entity);
    if (!container) return false;
    if (index == 0) index = container->CurIndex;
    if (!CheckCanUpgradeWeapon(frame, entity, cost, index, targetLevel, mustInIdle)) return false;
    const WeaponInst weapon = Weapon(*container, index);
    if (weapon.IsNull()) return false;
    int32_t newId = WeaponConfig::GetData(weapon.WeaponId).KId * 10 + targetLevel;
    if (cost > 0) KnapsackUtils::RemoveBulletBag(frame, entity, cost, false);
    int32_t skinId = AvatarUtils::GetPropSkinId(frame, entity, newId, weapon.SkinId);
    AddWeapon(frame, entity, newId, skinId, -1, false, index, true);
    return true;
}

void InExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t bulletNum) {
    ExtraWeaponContainer* extra = frame.TryGet<ExtraWeaponContainer>(entity);
    if (!extra || extra->IsExtra) return;
    int32_t skinId = AvatarUtils::GetPropSkinId(frame, entity, weaponId, 0);
    PropInst displaced = ExtraWeapon(frame, entity, weaponId, skinId, bulletNum);
    extra->IsExtra = true;
    if (displaced.PropId != 0) {
        extra->WeaponId = displaced.PropId;
        extra->BulletVal = displaced.Value;
        extra->SkinId = displaced.SkinId;
    }
    extra->WeaponIndex = frame.Get<WeaponContainer>(entity).CurIndex;
}

PropInst ExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    if (container.Default.IsNull()) return {};
    WeaponInst weapon = CreateWeaponInst(frame, entity, weaponId, skinId, bulletNum);
    int32_t index = container.CurIndex == 0 ? container.LastIndex : container.CurIndex;
    if (index == 0) index = !container.First.IsNull() ? 1 : !container.Second.IsNull() ? 2 : 0;
    if (index != 0) return ReplaceWeapon(frame, entity, index, weapon, false);
    return AddWeapon(frame, entity, weaponId, weapon.SkinId, bulletNum, false);
}

void OutExtraWeapon(Frame& frame, EntityHandle entity) {
    ExtraWeaponContainer* extra = frame.TryGet<ExtraWeaponContainer>(entity);
    if (!extra || !extra->IsExtra) return;
    if (extra->WeaponId != 0)
        // isUpgrade: drawn only if the temporary weapon is in hand.
        AddWeapon(frame, entity, extra->WeaponId, extra->SkinId, extra->BulletVal, false, extra->WeaponIndex, true);
    else
        RemoveWeapon(frame, entity, extra->WeaponIndex, false);
    extra->IsExtra = false;
    extra->WeaponId = extra->BulletVal = extra->WeaponIndex = 0;
}

} // namespace sim::WeaponUtils
