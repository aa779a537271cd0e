#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/weapon.h"

// A character's three weapon slots: slot 0 holds the default weapon, which is never removed, slots 1 and 2 what it
// picks up. Index -1 stands for the weapon in hand.
namespace sim {

struct PropInst;

namespace WeaponUtils {

void UpdateWeapon(ThreadFrameView frame, EntityHandle entity, const WeaponInst& weaponInst); // stores it in its slot
bool HasWeapon(ThreadFrameView frame, EntityHandle entity, int32_t weaponId);
int32_t WeaponCount(ThreadFrameView frame, EntityHandle entity);
bool WeaponIsCurrent(const WeaponInst& weapon, int32_t index);

// bulletNum -1: a full clip.
WeaponInst CreateWeaponInst(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
bool InitDefaultWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
// targetIndex: -1: chosen automatically, 0: the slot in hand. Returns the weapon that is replaced; sceneCreate drops it
// onto the map.
PropInst AddWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum,
                   bool sceneCreate, int32_t targetIndex = -1, bool isUpgrade = false);
PropInst ReplaceWeapon(Frame& frame, EntityHandle entity, int32_t index, WeaponInst weapon, bool sceneCreate);
bool RemoveWeapon(Frame& frame, EntityHandle entity, int32_t index, bool sceneCreate);

// The slot to switch to for the index of a CommandSwitch. -1: the next weapon; the slot in hand: the default weapon.
int32_t GetSwitchIndex(ThreadFrameView frame, EntityHandle entity, int32_t index);
const WeaponInst& GetSwitchTargetWeapon(ThreadFrameView frame, EntityHandle entity);
bool SwitchOutWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
bool SwitchInWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon, int32_t previousId);
void AddWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
void RemoveWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
void ResetWeaponDirection(WeaponContainer& container);

// Upgrades are paid for from the bullet bag. cost and targetLevel 0: the table's. UpgradeWeapon returns whether it
// succeeded.
bool CheckCanUpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                           bool mustInIdle);
bool CheckCanUpgradeWeapon2(ThreadFrameView frame, EntityHandle entity, int32_t cost, int32_t index,
                            int32_t targetLevel);
bool UpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                   bool mustInIdle);

// A temporary weapon, which can't be reloaded. It replaces another one, which OutExtraWeapon puts back.
void InExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t bulletNum);
PropInst ExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
void OutExtraWeapon(Frame& frame, EntityHandle entity);

// Reloading is paid for from the bullet bag. Some clips also refill over time.
bool ReloadBullet(Frame& frame, EntityHandle entity);
bool CanReloadBullet(ThreadFrameView frame, EntityHandle entity); // false for a temporary weapon
void ReplenishBullet(Frame& frame, EntityHandle entity);
void ReplenishBulletItem(Frame& frame, EntityHandle entity, WeaponContainer& container, int32_t index);
FixedNum GetNextReplenishBulletValue(const WeaponInst& weapon); // bullets after the next refill step, for the HUD

// Shots are audible: other players see their position on the map.
void MarkGunSound(Frame& frame, EntityHandle entity, FixedVector3 point); // zero: the entity's position
bool GetGunSoundPoint(ThreadFrameView frame, EntityHandle entity, FixedVector3& point);

// Aim assistance: the nearest target in a rectangle ahead of the character.
void UpdateAssist(Frame& frame, EntityHandle entity, FixedVector2 dir);
void UpdateAssistZone(ThreadFrameView frame, EntityHandle entity, std::vector<FixedVector2>& points);
EntityHandle GetAssistTarget(Frame& frame, EntityHandle entity, const std::vector<FixedVector2>& points,
                             const std::vector<EntityHandle>& teams, FixedVector2 dir);
bool InAssistZone(Frame& frame, EntityHandle entity, EntityHandle target, const std::vector<FixedVector2>& points,
                  const std::vector<EntityHandle>& teams, FixedVector2 dir);

FixedNum GetOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack); // current spread in degrees
FixedNum GetMaxOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack);

} // namespace WeaponUtils
} // namespace sim
