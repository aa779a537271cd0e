#include "sim/actors/knapsack_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/weapon_config.h"

// Reloading and refilling of clips, and the sound of shots.
namespace sim::WeaponUtils {
namespace {

// Bullets refilled per tick: replenishBulletRatio is the fraction of a clip refilled per reload time.
FixedNum ReplenishStep(const WeaponInst& weapon, const WeaponData& data) {
    return data.replenishBulletRatio * (FixedNum(weapon.ClipSize) / FixedNum(std::max(weapon.ReloadTime, 1)));
}

} // namespace

bool ReloadBullet(Frame& frame, EntityHandle entity) {
    WeaponContainer* container = frame.TryGet<WeaponContainer>(entity);
    if (!container) return false;
    container->ReloadTime = 0;
    WeaponInst* weapon = Slot(*container, container->CurIndex);
    int32_t cost = weapon ? WeaponConfig::GetData(weapon->WeaponId).ConsumeBulletBag : 0;
    if (frame.Get<Knapsack>(entity).BulletBagVal < cost) return false;
    if (weapon) weapon->ReloadBullet();
    EntityCommandBufferSystem::PushEvent<EventReloadBullet>(frame, entity, container->CurIndex);
    container->PreheatTime = 0;
    if (cost != 0) KnapsackUtils::RemoveBulletBag(frame, entity, cost, false);
    OnSdReloadEndEvent::OnReloadEnd(frame, entity);
    return true;
}

bool CanReloadBullet(ThreadFrameView frame, EntityHandle entity) {
    const ExtraWeaponContainer* extra = frame->TryGet<ExtraWeaponContainer>(entity);
    return !extra || !extra->IsExtra || frame->Get<WeaponContainer>(entity).CurIndex != extra->WeaponIndex;
}

void ReplenishBullet(Frame& frame, EntityHandle entity) {
    WeaponContainer* container = frame.TryGet<WeaponContainer>(entity);
    if (!container) return;
    bool free = false;
    if (const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity)) {
        CombatState state = fsm->State;
        if (state == CombatState::Fall || state == CombatState::Death || state == CombatState::Ghost) return;
        if (container->ReloadTime > 1) return;
        free = !IsShooting(state) && state != CombatState::Reload;
    }
    for (int32_t index : {1, 2, 0})
        if (free || container->CurIndex != index) ReplenishBulletItem(frame, entity, *container, index);
}

void ReplenishBulletItem(Frame& frame, EntityHandle entity, WeaponContainer& container, int32_t index) {
    WeaponInst* weapon = Slot(container, index);
    if (!weapon || weapon->BulletNum >= weapon->ClipSize || weapon->IsNull()) return;
    const WeaponData& data = WeaponConfig::GetData(weapon->WeaponId);
    if (data.replenishBulletRatio <= 0) return;
    weapon->ReplenishBulletNum += ReplenishStep(*weapon, data);
    int32_t whole = weapon->ReplenishBulletNum.ToInt();
    if (whole <= 0) return;
    weapon->BulletNum = std::min(weapon->BulletNum + whole, weapon->ClipSize);
    if (weapon->BulletNum != weapon->ClipSize) {
        weapon->ReplenishBulletNum -= whole;
    } else {
        weapon->ReplenishEndTick = frame.Number();
        UpdateWeapon(frame, entity, *weapon);
    }
}

FixedNum GetNextReplenishBulletValue(const WeaponInst& weapon) {
    if (weapon.IsNull()) return 0;
    if (weapon.BulletNum >= weapon.ClipSize) return weapon.ClipSize;
    const WeaponData& data = WeaponConfig::GetData(weapon.WeaponId);
    if (data.replenishBulletRatio <= 0) return weapon.BulletNum;
    return Min(weapon.ReplenishBulletNum + ReplenishStep(weapon, data) + weapon.BulletNum, weapon.ClipSize);
}

void MarkGunSound(Frame& frame, EntityHandle entity, FixedVector3 point) {
    WeaponContainer* container = frame.TryGet<WeaponContainer>(entity);
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    if (!container || !pose) return;
    if (frame.Number() - container->GunSoundTick < WeaponConfig::GunSoundRefreshTime1) return;
    container->GunSoundTick = frame.Number();
    container->GunSoundPoint = point == FixedVector3() ? pose->Position : point;
    frame.Events.GunSound(entity);
}

bool GetGunSoundPoint(ThreadFrameView frame, EntityHandle entity, FixedVector3& point) {
    point = {};
    const WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    if (!container || frame->Number() - container->GunSoundTick > WeaponConfig::GunSoundShowTime1) return false;
    point = container->GunSoundPoint;
    return point != FixedVector3();
}

} // namespace sim::WeaponUtils
