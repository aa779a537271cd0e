#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Modifiers of weapon properties. Recomputes a weapon instance from its table row and the held modifiers.
namespace sim {

struct WeaponInst;

enum class WeaponPropertyType : int32_t {
    PreheatTime = 0,
    HarmVal = 1,
    RepelForce = 2,
    BulletRange = 3,
    BulletExtraRange = 4,
    BulletWidth = 5,
    BulletSpeed = 6,
    ClipSize = 7,
    ReloadTime = 8,
    SwitchInTime = 9,
    SwitchOutTime = 10,
    AttackInterval = 11,
    OffsetAngle = 12,
    ReduceSpeed = 13,
    MoveOffsetAngle = 14,
    AttackOffsetAngle = 15,
    MaxAttackOffsetAngle = 16,
    DelayReduceAttackTick = 17,
    ReduceAttackOffsetAngle = 18,
    ReloadReduceSpeed = 19,
    AssistWidth = 20,
    ConsumeBulletNum = 22,
    ViewHeight = 23,
    RangeThreshold = 24
};
ENUM_NAMES(WeaponPropertyType, PreheatTime, HarmVal, RepelForce, BulletRange, BulletExtraRange, BulletWidth,
           BulletSpeed, ClipSize, ReloadTime, SwitchInTime, SwitchOutTime, AttackInterval, OffsetAngle, ReduceSpeed,
           MoveOffsetAngle, AttackOffsetAngle, MaxAttackOffsetAngle, DelayReduceAttackTick, ReduceAttackOffsetAngle,
           ReloadReduceSpeed, AssistWidth, ConsumeBulletNum, ViewHeight, RangeThreshold)

struct WeaponFilter {
    int32_t Id = 0;
    std::string Name; // for references in state graphs
    WeaponPropertyType Type{};
    std::string WeaponIds; // empty: applies to all weapons
    FixedNum FixedValue, Ratio, CorrectedValue;
    RECORD(WeaponFilter, 0, Id, Name, Type, WeaponIds, FixedValue, Ratio, CorrectedValue)

    std::vector<int32_t> _WeaponIds; // parsed from WeaponIds
};

class WeaponFilterConfig : public SimAsset {
  public:
    std::vector<WeaponFilter> WeaponFilters;
    TABLE(WeaponFilterConfig, WeaponFilters)

    static void InitConfig(FrameCore& f);
    static const WeaponFilter& GetFilter(int32_t id);
    // Recomputes all properties of a weapon instance; ignores an empty slot. Throws if the entity holds an unknown
    // modifier.
    static void UpdateAllFilter(ThreadFrameView f, EntityHandle entity, WeaponInst& weapon);
    static void UpdateFilter(ThreadFrameView f, EntityHandle entity, WeaponInst& weapon, WeaponPropertyType type);
};

} // namespace sim
