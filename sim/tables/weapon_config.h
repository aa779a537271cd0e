#pragma once
#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/harm_source.h"
#include "sim/model/shake.h"
#include "sim/tables/table.h"
#include "sim/tables/weapon_type.h"

// Weapons. A weapon's id is its kind * 10 + its level, and also its prop id. For creating and aiming bullets see
// weapon_shots.h.
namespace sim {

struct WeaponInst;

enum class WeaponOptType : int32_t { Continuation, Single };
ENUM_NAMES(WeaponOptType, Continuation, Single)
enum class AttackType : int32_t { Bullet = 0, Other = 3 };
ENUM_NAMES(AttackType, Bullet, Other)

struct WeaponData {
    int32_t Id = 0;
    int32_t KId = 0;    // kind: always Id / 10
    int32_t KLevel = 0; // always Id % 10
    std::string Name;
    sim::WeaponIlk WeaponIlk{};
    WeaponOptType OptType{};
    sim::WeaponType WeaponType{};
    sim::WeaponHarmType WeaponHarmType{};
    int32_t PreheatTime = 10;
    int32_t HarmVal = 0;
    FixedNum RepelForce;
    FixedNum BulletRange;
    FixedNum BulletExtraRange; // maximum range added by aiming
    FixedNum GrowRange;        // range added per tick of aiming
    FixedNum BulletWidth = FixedNum(1) / 10;
    FixedNum BulletSpeed; // distance per tick
    int32_t ClipSize = 0;
    int32_t ReloadTime = 20;
    int32_t SwitchInTime = 20;
    int32_t SwitchOutTime = 20;
    FixedNum AttackInterval = 5;
    FixedNum OffsetAngle;
    int32_t ConsumeBulletNum = 1;
    int32_t BulletNum = 0;
    FixedNum ReduceSpeed;
    FixedNum ReloadReduceSpeed;
    FixedVector3 LaunchPoint; // offset from the avatar's launch point
    bool IsPenetrate = false;
    bool IsPenetrateWall = false;
    std::vector<int32_t> GraphIds;
    int32_t BulletGraphId = 0;
    FixedNum MoveOffsetAngle;
    FixedNum AttackOffsetAngle;
    FixedNum MaxAttackOffsetAngle;
    int32_t DelayReduceAttackTick = 0;
    FixedNum ReduceAttackOffsetAngle;
    bool RepetitionHarm = false;
    sim::AttackType AttackType{};
    int32_t Duration = 1;
    std::vector<int32_t> HarmTicks{0}; // never empty
    int32_t BallisticNum = 1;          // bullets per shot, spread over a fan
    FixedNum StartAngle = 10;          // angle of the fan, in degrees
    FixedNum GrowAngle = 5;            // degrees added per tick of aiming
    FixedNum ExtraAngle = 50;          // maximum angle added by aiming
    int32_t IndicatorID = 1;
    sim::ShakeType ShakeType{};
    FixedNum ShakeTime = FixedNum::Half(); // in seconds
    FixedNum ShakeAmount = 1;
    FixedNum ShakeSpeed = 1;
    std::vector<int32_t> ShakeTicks{0}; // never empty
    bool HasInterval = false;
    bool InterruptPreheatTime = false;
    bool BulletCauseHarm = true;
    std::vector<int32_t> Scatters{0};
    FixedNum AssistWidth;
    std::string Reinforcing;
    FixedNum ViewHeight;
    FixedNum RangeThreshold = 1000;
    FixedVector2 RangeCorrectV2;
    int32_t ConsumeBulletBag = 1;
    FixedNum autoAimThreshold = 3;
    FixedNum autoAimDelay = 1; // in ticks
    FixedNum autoAimSpeed = FixedNum(1) / 100;
    FixedNum autoAimDegree = 30;
    FixedNum autoAimWidth;
    FixedNum autoAimLength;
    FixedNum replenishBulletRatio = 1;
    RECORD(WeaponData, 0, Id, KId, KLevel, Name, WeaponIlk, OptType, WeaponType, WeaponHarmType, PreheatTime, HarmVal,
           RepelForce, BulletRange, BulletExtraRange, GrowRange, BulletWidth, BulletSpeed, ClipSize, ReloadTime,
           SwitchInTime, SwitchOutTime, AttackInterval, OffsetAngle, ConsumeBulletNum, BulletNum, ReduceSpeed,
           ReloadReduceSpeed, LaunchPoint, IsPenetrate, IsPenetrateWall, GraphIds, BulletGraphId, MoveOffsetAngle,
           AttackOffsetAngle, MaxAttackOffsetAngle, DelayReduceAttackTick, ReduceAttackOffsetAngle, RepetitionHarm,
           AttackType, Duration, HarmTicks, BallisticNum, StartAngle, GrowAngle, ExtraAngle, IndicatorID, ShakeType,
           ShakeTime, ShakeAmount, ShakeSpeed, ShakeTicks, HasInterval, InterruptPreheatTime, BulletCauseHarm, Scatters,
           AssistWidth, Reinforcing, ViewHeight, RangeThreshold, RangeCorrectV2, ConsumeBulletBag, autoAimThreshold,
           autoAimDelay, autoAimSpeed, autoAimDegree, autoAimWidth, autoAimLength, replenishBulletRatio)

    std::vector<int32_t> _Reinforcing; // parsed from Reinforcing
};

class WeaponConfig : public SimAsset {
  public:
    int32_t ShowAttackIntervalThreshold = 15;
    int32_t SingleLockDirectionTic = 90;
    int32_t LockDirectionTic = 90;
    int32_t LockAimDirectionTick = 30;
    bool BulletIsSingleRay = false;
    int32_t UpgradeWeaponCost = 3;
    int32_t UpgradeWeaponLevel = 3;
    FixedNum BulletPreRatio;
    FixedNum AssistWidth = FixedNum(2) / 5;
    int32_t GunSoundShowTime = 10;
    int32_t GunSoundRefreshTime = 10;
    FixedNum GunSoundRadius = 30;
    std::vector<WeaponData> Weapons;
    TABLE(WeaponConfig, ShowAttackIntervalThreshold, SingleLockDirectionTic, LockDirectionTic, LockAimDirectionTick,
          BulletIsSingleRay, UpgradeWeaponCost, UpgradeWeaponLevel, BulletPreRatio, AssistWidth, GunSoundShowTime,
          GunSoundRefreshTime, GunSoundRadius, Weapons)

    static inline int32_t UpgradeWeaponCost1 = 0;
    static inline int32_t UpgradeWeaponLevel1 = 0;
    static inline FixedNum BulletPreRatio1;
    static inline FixedNum AssistWidth1;
    static inline int32_t GunSoundShowTime1 = 0;
    static inline int32_t GunSoundRefreshTime1 = 0;
    static inline FixedNum GunSoundRadius1;
    static int32_t GetShowAttackIntervalThreshold();
    static int32_t GetLockDirectionTic(bool isSingle);
    static int32_t GetLockAimDirectionTick();
    static bool IsSingleRay();

    static void InitConfig(FrameCore& f);
    static const WeaponData& GetData(int32_t weaponId);
    static const WeaponData* HasWeaponData(int32_t weaponId); // null: not found
    static const std::vector<int32_t>& AllWeaponIds();        // in table order
    // The weapon of the same kind whose level is higher by `level`; if that level doesn't exist, the nearest one beyond
    // it, or the last one.
    static int32_t GetExtraLevel(int32_t weaponId, int32_t level);
    static int32_t GetNeedBulletCount(const WeaponInst& weapon); // bullets that one attack needs
    // Spread and range of the entity's current weapon; both grow during aiming.
    static FixedNum GetAngle(ThreadFrameView f, EntityHandle entity); // angle of the fan, in degrees
    static FixedNum GetRange(ThreadFrameView f, EntityHandle entity);
};

} // namespace sim
