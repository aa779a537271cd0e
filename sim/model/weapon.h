#pragma once
#include "sim/model/record.h"

namespace sim {

// A weapon in its slot: the table's values after level and filters, so that combat needn't look them up.
struct WeaponInst {
    int32_t BaseWeaponId = 0; // as asked for, before the level was applied
    int32_t BulletNum = 0;    // in the clip
    int32_t ClipSize = 0;
    int32_t ConsumeBulletNum = 0;      // bullets that one attack takes
    int32_t DelayReduceAttackTick = 0; // ticks until the attack spread starts to shrink
    int32_t HarmVal = 0;
    int32_t Index = 0; // slot: 0 Default, 1 First, 2 Second
    int32_t PreheatTime = 0;
    int32_t ReloadTime = 0;
    int32_t SkinId = 0;
    int32_t SwitchInTime = 0;
    int32_t SwitchOutTime = 0;
    int32_t WeaponId = 0; // 0: the slot is empty
    FixedNum AssistWidth;
    FixedNum AttackInterval;    // ticks, with a fraction
    FixedNum AttackOffsetAngle; // spread that each attack adds
    FixedNum BulletExtraRange;  // the most that aiming adds
    FixedNum BulletRange;
    FixedNum BulletSpeed; // per tick
    FixedNum BulletWidth;
    FixedNum MaxAttackOffsetAngle;
    FixedNum MoveOffsetAngle;
    FixedNum OffsetAngle;
    FixedNum RangeThreshold;          // for the camera
    FixedNum ReduceAttackOffsetAngle; // per tick
    FixedNum ReduceSpeed;             // slower while attacking
    FixedNum ReloadReduceSpeed;       // slower while reloading
    FixedNum RepelForce;
    FixedNum ReplenishBulletNum; // fraction of a bullet that has come back by itself
    FixedNum ReplenishEndTick;   // the tick at which that last filled the clip
    FixedNum ViewHeight;
    RECORD(WeaponInst, 607, BaseWeaponId, BulletNum, ClipSize, ConsumeBulletNum, DelayReduceAttackTick, HarmVal, Index,
           PreheatTime, ReloadTime, SkinId, SwitchInTime, SwitchOutTime, WeaponId, AssistWidth, AttackInterval,
           AttackOffsetAngle, BulletExtraRange, BulletRange, BulletSpeed, BulletWidth, MaxAttackOffsetAngle,
           MoveOffsetAngle, OffsetAngle, RangeThreshold, ReduceAttackOffsetAngle, ReduceSpeed, ReloadReduceSpeed,
           RepelForce, ReplenishBulletNum, ReplenishEndTick, ViewHeight)

    bool IsNull() const { return WeaponId == 0; }
    bool IsSound() const { return Index >= 0 && Index <= 2; }
    void ReloadBullet() { BulletNum = ClipSize; }
};

struct WeaponContainer {
    int32_t AimTime = 0;     // ticks spent aiming
    int32_t AttackIndex = 0; // the view alternates its animation by it
    int32_t CurIndex = 0;
    int32_t ExtraLevel = 0; // upgrade level of weapons made for this character
    int32_t GunSoundTick = 0;
    int32_t LastAddAngleTic = 0; // when the attack spread last grew
    int32_t LastAimTick = 0;
    int32_t LastAttackTick = 0;
    int32_t LastIndex = 0;
    int32_t LastScatterIndex = 0; // place in the scatter pattern
    int32_t LastSwitchTick = 0;
    int32_t PreheatTime = 0;    // so far, in the running attack
    int32_t ReloadTime = 0;     // counts down to 1; the clip fills on the step from 2 to 1
    int32_t SwitchIndex = 0;    // slot that the running switch leads to
    int32_t TempSwitchTime = 0; // ticks into the running switch
    int32_t TotalSwitchTime = 0;
    Bool32 AutoReload;
    Bool32 IsClickAttack; // begun by a command, not by held input
    Bool32 IsOut;         // the running switch still puts the old weapon away
    Bool32 WeaponNodeIsHide;
    FrameListRef<int32_t> Graphs; // state-graph instances of the weapons
    EntityHandle AssistTarget;
    FixedNum AttackOffsetAngle; // spread gathered by attacking
    FixedNum CacheAttackTime;   // fraction of a tick left over from the last attack interval
    FixedNum MoveOffsetAngle;
    FixedVector2 LastAimDirection;
    FixedVector2 LastAttackDirection;
    FixedVector2 WeaponDirection;
    FixedVector3 GunSoundPoint;
    WeaponInst Default; // never removed
    WeaponInst First;
    WeaponInst Second;
    RECORD(WeaponContainer, 587, AimTime, AttackIndex, CurIndex, ExtraLevel, GunSoundTick, LastAddAngleTic, LastAimTick,
           LastAttackTick, LastIndex, LastScatterIndex, LastSwitchTick, PreheatTime, ReloadTime, SwitchIndex,
           TempSwitchTime, TotalSwitchTime, AutoReload, IsClickAttack, IsOut, WeaponNodeIsHide, Graphs, AssistTarget,
           AttackOffsetAngle, CacheAttackTime, MoveOffsetAngle, LastAimDirection, LastAttackDirection, WeaponDirection,
           GunSoundPoint, Default, First, Second)

    bool IsSound() const {
        return CurIndex >= 0 && CurIndex <= 2 && LastIndex >= 0 && LastIndex <= 2 && LastScatterIndex >= -1 &&
               LastScatterIndex < INT32_MAX;
    }
};

// The weapon that a temporary extra one has displaced.
struct ExtraWeaponContainer {
    int32_t BulletVal = 0;
    int32_t SkinId = 0;
    int32_t WeaponId = 0;    // 0: the slot was empty
    int32_t WeaponIndex = 0; // the slot it came from
    Bool32 IsExtra;          // an extra weapon is in use; no second one
    RECORD(ExtraWeaponContainer, 593, BulletVal, SkinId, WeaponId, WeaponIndex, IsExtra)
};

namespace WeaponUtils {

// An empty instance for an empty slot, a wrong index or no container. The reference is to the slot itself: copy what
// has to outlast a change of weapons.
const WeaponInst& Weapon(ThreadFrameView frame, EntityHandle entity, int32_t index = -1);
const WeaponInst& Weapon(const WeaponContainer& container, int32_t index = -1);
WeaponInst* Slot(WeaponContainer& container, int32_t index); // null for a wrong index

} // namespace WeaponUtils
} // namespace sim
