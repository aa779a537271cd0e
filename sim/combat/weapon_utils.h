#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/weapon.h"

// A character's three weapon slots: 0 the default weapon, which is never removed, and 1 and 2 for what it picks up.
// Slot -1 is the one in hand.
namespace sim {

struct PropInst;

namespace WeaponUtils {

void UpdateWeapon(ThreadFrameView frame, EntityHandle entity, const WeaponInst& weaponInst); // into its own slot
bool HasWeapon(ThreadFrameView frame, EntityHandle entity, int32_t weaponId);
int32_t WeaponCount(ThreadFrameView frame, EntityHandle entity);
bool WeaponIsCurrent(const WeaponInst& weapon, int32_t index);

// bulletNum -1: a full clip.
WeaponInst CreateWeaponInst(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
bool InitDefaultWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
// targetIndex -1 chooses the slot, 0 means the one in hand. Returns the weapon that had to go, which lies on the map
// then when sceneCreate is set.
PropInst AddWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum,
                   bool sceneCreate, int32_t targetIndex = -1, bool isUpgrade = false);
PropInst ReplaceWeapon(Frame& frame, EntityHandle entity, int32_t index, WeaponInst weapon, bool sceneCreate);
bool RemoveWeapon(Frame& frame, EntityHandle entity, int32_t index, bool sceneCreate);

// Switching. Index as in the command: -1 next weapon, the slot in hand: back to the default weapon.
int32_t GetSwitchIndex(ThreadFrameView frame, EntityHandle entity, int32_t index);
const WeaponInst& GetSwitchTargetWeapon(ThreadFrameView frame, EntityHandle entity);
bool SwitchOutWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
bool SwitchInWeapon(Frame& frame, EntityHandle entity, const WeaponInst& weapon, int32_t previousId);
void AddWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
void RemoveWeaponGraphIds(Frame& frame, EntityHandle entity, const WeaponInst& weapon);
void ResetWeaponDirection(WeaponContainer& container);

// cost and targetLevel 0: the table's. The price is paid from the bullet bag. UpgradeWeapon: whether it has been done.
bool CheckCanUpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                           bool mustInIdle);
bool CheckCanUpgradeWeapon2(ThreadFrameView frame, EntityHandle entity, int32_t cost, int32_t index,
                            int32_t targetLevel);
bool UpgradeWeapon(Frame& frame, EntityHandle entity, int32_t cost, int32_t index, int32_t targetLevel,
                   bool mustInIdle);

// A weapon for a while. It takes the place of another, which comes back afterwards, and can't be reloaded.
void InExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t bulletNum);
PropInst ExtraWeapon(Frame& frame, EntityHandle entity, int32_t weaponId, int32_t skinId, int32_t bulletNum);
void OutExtraWeapon(Frame& frame, EntityHandle entity);

// Bullets. Reloading pays from the bullet bag; clips also refill by themselves over time.
bool ReloadBullet(Frame& frame, EntityHandle entity);
bool CanReloadBullet(ThreadFrameView frame, EntityHandle entity); // false for an extra weapon
void ReplenishBullet(Frame& frame, EntityHandle entity);
void ReplenishBulletItem(Frame& frame, EntityHandle entity, WeaponContainer& container, int32_t index);
FixedNum GetNextReplenishBulletValue(const WeaponInst& weapon); // after the next step, for the HUD

// Shots are heard: others see on their maps where.
void MarkGunSound(Frame& frame, EntityHandle entity, FixedVector3 point); // zero: where the entity is
bool GetGunSoundPoint(ThreadFrameView frame, EntityHandle entity, FixedVector3& point);

// Aim assistance: the nearest target in a rectangle ahead of the character.
void UpdateAssist(Frame& frame, EntityHandle entity, FixedVector2 dir);
void UpdateAssistZone(ThreadFrameView frame, EntityHandle entity, std::vector<FixedVector2>& points);
EntityHandle GetAssistTarget(Frame& frame, EntityHandle entity, const std::vector<FixedVector2>& points,
                             const std::vector<EntityHandle>& teams, FixedVector2 dir);
bool InAssistZone(Frame& frame, EntityHandle entity, EntityHandle target, const std::vector<FixedVector2>& points,
                  const std::vector<EntityHandle>& teams, FixedVector2 dir);

FixedNum GetOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack); // spread now, in degrees
FixedNum GetMaxOffsetAngle(ThreadFrameView frame, EntityHandle entity, bool isAttack);

} // namespace WeaponUtils
} // namespace sim
