#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Aim indicators of weapons, abilities and tactical props. Each ...Type selects whether a value is fixed or comes from
// the aimed weapon, ability or prop.
namespace sim {

enum class CastRangeType : uint8_t { Default, ThrowDistance, AbilityRange };
ENUM_NAMES(CastRangeType, Default, ThrowDistance, AbilityRange)
enum class RenderType : uint8_t { None, Point, Sector, Rect, Model };
ENUM_NAMES(RenderType, None, Point, Sector, Rect, Model)
enum class AnchorType : uint8_t { Center, Edge };
ENUM_NAMES(AnchorType, Center, Edge)
enum class HeightType : uint8_t { Default, LaunchPoint };
ENUM_NAMES(HeightType, Default, LaunchPoint)
enum class EffectRangeType : uint8_t { Default, BulletRange, DamageRange, AbilityRange };
ENUM_NAMES(EffectRangeType, Default, BulletRange, DamageRange, AbilityRange)
enum class EffectWidthType : uint8_t { Default, BulletWidth, AssistWidth };
ENUM_NAMES(EffectWidthType, Default, BulletWidth, AssistWidth)
enum class EffectAngleType : uint8_t { Default, CurrentAngle, OffsetAngle };
ENUM_NAMES(EffectAngleType, Default, CurrentAngle, OffsetAngle)
enum class LocusHeightType : uint8_t { Default, MaxHeight };
ENUM_NAMES(LocusHeightType, Default, MaxHeight)
enum class LocusVelocityType : uint8_t { Default, HorizontalSpeed };
ENUM_NAMES(LocusVelocityType, Default, HorizontalSpeed)
enum class LocusCheckType : uint8_t { None, Throw, Placement };
ENUM_NAMES(LocusCheckType, None, Throw, Placement)
enum class EffectCheckType : uint8_t { None, Bullet, Sector };
ENUM_NAMES(EffectCheckType, None, Bullet, Sector)

struct IndicatorData {
    int32_t Id = 0;
    sim::CastRangeType CastRangeType{};
    FixedNum CastRange;
    sim::RenderType RenderType{};
    sim::AnchorType AnchorType{};
    sim::HeightType HeightType{};
    FixedNum IndicatorHeight;
    sim::EffectRangeType EffectRangeType{};
    FixedNum EffectRange;
    sim::EffectWidthType EffectWidthType{};
    FixedNum EffectWidth;
    FixedNum DisplayWidth;
    sim::EffectAngleType EffectAngleType{};
    FixedNum EffectAngle;
    int32_t Model = 0;
    int32_t AimCount = 0;
    FixedVector2 Size, Min, Max;
    sim::LocusHeightType LocusHeightType{};
    FixedNum LocusHeight;
    sim::LocusVelocityType LocusVelocityType{};
    FixedNum LocusVelocity;
    sim::LocusCheckType LocusCheckType{};
    sim::EffectCheckType EffectCheckType{};
    int32_t RayCastCount = 0;
    std::string RenderBase, RenderEdge, AnchorEnable, AnchorDisable; // asset names
    RECORD(IndicatorData, 0, Id, CastRangeType, CastRange, RenderType, AnchorType, HeightType, IndicatorHeight,
           EffectRangeType, EffectRange, EffectWidthType, EffectWidth, DisplayWidth, EffectAngleType, EffectAngle,
           Model, AimCount, Size, Min, Max, LocusHeightType, LocusHeight, LocusVelocityType, LocusVelocity,
           LocusCheckType, EffectCheckType, RayCastCount, RenderBase, RenderEdge, AnchorEnable, AnchorDisable)

    FixedNum GetCastRange(ThreadFrameView f, EntityHandle entity) const;
    FixedNum GetEffectRange(ThreadFrameView f, EntityHandle entity) const;
    FixedNum GetEffectWidth(ThreadFrameView f, EntityHandle entity) const;
    FixedNum GetEffectAngle(ThreadFrameView f, EntityHandle entity) const; // in degrees
    FixedNum GetLocusHeight(ThreadFrameView f, EntityHandle entity) const;
    FixedNum GetLocusVelocity(ThreadFrameView f, EntityHandle entity) const;
    FixedVector3 GetOffset(ThreadFrameView f, EntityHandle entity) const;
    FixedVector3 GetDisplay() const;
};

class IndicatorConfig : public SimAsset {
  public:
    FixedVector3 GlobalOffset;
    std::vector<IndicatorData> Indicators;
    TABLE(IndicatorConfig, GlobalOffset, Indicators)

    static inline FixedVector3 GOffset;

    static void InitConfig(FrameCore& f);
    static const IndicatorData& GetIndicatorDataById(int32_t indicatorId);
};

} // namespace sim
