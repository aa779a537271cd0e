#pragma once
#include "sim/model/record.h"

namespace sim {

// A weapon in a slot. Holds the table values after level and filters, so that combat code needs no lookups.
struct WeaponInst {
    int32_t BaseWeaponId = 0; // id before the upgrade level was applied
    int32_t BulletNum = 0;    // bullets in the clip
    int32_t ClipSize = 0;
    int32_t ConsumeBulletNum = 0;      // bullets consumed per attack
    int32_t DelayReduceAttackTick = 0; // ticks after an attack until its spread starts to shrink
    int32_t HarmVal = 0;
    int32_t Index = 0; // slot; 0: Default, 1: First, 2: Second
    int32_t PreheatTime = 0;
    int32_t ReloadTime = 0;
    int32_t SkinId = 0;
    int32_t SwitchInTime = 0;
    int32_t SwitchOutTime = 0;
    int32_t WeaponId = 0; // 0: empty slot
    FixedNum AssistWidth;
    FixedNum AttackInterval;    // in ticks, with a fraction
    FixedNum AttackOffsetAngle; // spread added by each attack
    FixedNum BulletExtraRange;  // maximum range added by aiming
    FixedNum BulletRange;
    FixedNum BulletSpeed; // distance per tick
    FixedNum BulletWidth;
    FixedNum MaxAttackOffsetAngle;
    FixedNum MoveOffsetAngle;
    FixedNum OffsetAngle;
    FixedNum RangeThreshold;          // for the camera
    FixedNum ReduceAttackOffsetAngle; // spread removed per tick
    FixedNum ReduceSpeed;             // speed reduction while attacking
    FixedNum ReloadReduceSpeed;       // speed reduction while reloading
    FixedNum RepelForce;
    FixedNum ReplenishBulletNum; // bullet regeneration: accumulated fraction of a bullet
    FixedNum ReplenishEndTick;   // tick at which regeneration last filled the clip
    FixedNum ViewHeight;
    RECORD(WeaponInst, 607, BaseWeaponId, BulletNum, ClipSize, ConsumeBulletNum, DelayReduceAttackTick, HarmVal, Index,
           PreheatTime, ReloadTime, SkinId, SwitchInTime, SwitchOutTime, WeaponId, AssistWidth, AttackInterval,
           AttackOffsetAngle, BulletExtraRange, BulletRange, BulletSpeed, BulletWidth, MaxAttackOffsetAngle,
           MoveOffsetAngle, OffsetAngle, RangeThreshold, ReduceAttackOffsetAngle, ReduceSpeed, ReloadReduceSpeed,
           RepelForce, ReplenishBulletNum, ReplenishEndTick, ViewHeight)

    bool IsNull() const { return WeaponId == 0; }
    bool IsWithinLimits() const { return Index >= 0 && Index <= 2; }
    void ReloadBullet() { BulletNum = ClipSize; }
};

struct WeaponContainer {
    int32_t AimTime = 0;     // ticks spent aiming
    int32_t AttackIndex = 0; // the view selects the attack animation by it
    int32_t CurIndex = 0;
    int32_t ExtraLevel = 0; // upgrade level for weapons created for this character
    int32_t GunSoundTick = 0;
    int32_t LastAddAngleTic = 0; // tick at which AttackOffsetAngle last grew
    int32_t LastAimTick = 0;
    int32_t LastAttackTick = 0;
    int32_t LastIndex = 0;
    int32_t LastScatterIndex = 0; // index in the scatter pattern
    int32_t LastSwitchTick = 0;
    int32_t PreheatTime = 0;    // ticks of preheating so far in the current attack
    int32_t ReloadTime = 0;     // counts down to 1; the clip is filled on the step from 2 to 1
    int32_t SwitchIndex = 0;    // target slot of the running switch
    int32_t TempSwitchTime = 0; // ticks since the running switch began
    int32_t TotalSwitchTime = 0;
    Bool32 AutoReload;
    Bool32 IsClickAttack; // the attack was started by a command, not by held input
    Bool32 IsOut;         // the running switch is still putting the old weapon away
    Bool32 WeaponNodeIsHide;
    FrameListRef<int32_t> Graphs; // state-graph instances of the weapons
    EntityHandle AssistTarget;
    FixedNum AttackOffsetAngle; // spread accumulated by attacks
    FixedNum CacheAttackTime;   // fraction of a tick carried over from the last attack interval
    FixedNum MoveOffsetAngle;
    FixedVector2 LastAimDirection;
    FixedVector2 LastAttackDirection;
    FixedVector2 WeaponDirection;
    FixedVector3 GunSoundPoint;
    WeaponInst Default; // default weapon; never removed
    WeaponInst First;
    WeaponInst Second;
    RECORD(WeaponContainer, 587, AimTime, AttackIndex, CurIndex, ExtraLevel, GunSoundTick, LastAddAngleTic, LastAimTick,
           LastAttackTick, LastIndex, LastScatterIndex, LastSwitchTick, PreheatTime, ReloadTime, SwitchIndex,
           TempSwitchTime, TotalSwitchTime, AutoReload, IsClickAttack, IsOut, WeaponNodeIsHide, Graphs, AssistTarget,
           AttackOffsetAngle, CacheAttackTime, MoveOffsetAngle, LastAimDirection, LastAttackDirection, WeaponDirection,
           GunSoundPoint, Default, First, Second)

    bool IsWithinLimits() const {
        return CurIndex >= 0 && CurIndex <= 2 && LastIndex >= 0 && LastIndex <= 2 && LastScatterIndex >= -1 &&
               LastScatterIndex < INT32_MAX;
    }
};

// The weapon that a temporary extra weapon has replaced.
struct ExtraWeaponContainer {
    int32_t BulletVal = 0;
    int32_t SkinId = 0;
    int32_t WeaponId = 0;    // 0: the slot was empty
    int32_t WeaponIndex = 0; // slot of the replaced weapon
    Bool32 IsExtra;          // an extra weapon is in use; only one is allowed at a time
    RECORD(ExtraWeaponContainer, 593, BulletVal, SkinId, WeaponId, WeaponIndex, IsExtra)
};

namespace WeaponUtils {

// The weapon in a slot; index -1: the current slot. Returns an empty instance if the slot is empty, the index is
// invalid or there is no container. The reference points into the slot: copy what must outlive a change of weapons.
const WeaponInst& Weapon(ThreadFrameView frame, EntityHandle entity, int32_t index = -1);
const WeaponInst& Weapon(const WeaponContainer& container, int32_t index = -1);
WeaponInst* Slot(WeaponContainer& container, int32_t index); // null for an invalid index

} // namespace WeaponUtils
} // namespace sim
