#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Conditions for aimed abilities and throws: valid target positions, and how the aim is corrected.
namespace sim {

enum class ConditionOverlapType : int32_t { None, Rect, Circular };
ENUM_NAMES(ConditionOverlapType, None, Rect, Circular)

struct ConditionData {
    int32_t Id = 0;
    bool IsCanSituGenerate = false; // can be used without an aim, at the caster's position
    bool IsPenetrate = false;       // no line of sight needed
    FixedNum CorrectDistance;       // distance to keep from obstacles
    ConditionOverlapType Type{};    // shape of the footprint
    FixedVector2 Extents;           // X: radius of a circle; for rectangles, half extents
    bool IsFixedFace = false;
    FixedVector3 FaceDirection;
    FixedNum EndCorrectDistance; // search radius for a better position around the target
    int32_t EndCorrectNum = 0;   // hits examined per ray in that search; below 1: no search
    bool CorrectIndicator = false;
    FixedNum RayHeight;
    FixedNum ThrowRayHeight;
    RECORD(ConditionData, 0, Id, IsCanSituGenerate, IsPenetrate, CorrectDistance, Type, Extents, IsFixedFace,
           FaceDirection, EndCorrectDistance, EndCorrectNum, CorrectIndicator, RayHeight, ThrowRayHeight)
};

// Corrected aim. The target position is caster + Direction * distance.
struct AimResult {
    bool CanUse = false;
    FixedVector2 Direction;
    FixedVector2 CoDir;   // direction shown by the indicator
    FixedVector3 Forward; // facing of the footprint
};

class ConditionConfig : public SimAsset {
  public:
    FixedNum OverlapHeight = FixedNum::Half();
    FixedNum CorrectRayHeight = FixedNum(2) / 5;
    FixedNum RayHeight = 1;
    FixedNum ThrowRayHeight = 3;
    std::vector<ConditionData> Conditions;
    TABLE(ConditionConfig, OverlapHeight, CorrectRayHeight, RayHeight, ThrowRayHeight, Conditions)

    static FixedNum GetRayHeight(bool isThrow);
    static FixedNum GetCorrectRayHeight();
    static FixedNum GetOverlapHeight();

    static void InitConfig(FrameCore& f);
    static const ConditionData& GetData(int32_t conditionId);

    // conditionId 0: no condition; only forbidden zones apply.
    static AimResult GetConditionV2(ThreadFrameView f, EntityHandle entity, int32_t conditionId, FixedVector2 direction,
                                    FixedNum distance, bool isThrow);
    static bool InConstraint(FixedVector2 point); // whether the point is in a forbidden zone of the scene
    // Moves a point towards startPoint by `distance`; isLimit: not beyond it.
    static FixedVector2 CorrectPoint(FixedVector2 point, FixedVector2 startPoint, FixedNum distance, bool isLimit);
    // Whether the footprint fits at the point, for a team.
    static bool PointCanUse(ThreadFrameView f, FixedVector2 point, const ConditionData& data, FixedVector3 forward,
                            int32_t flag);
};

} // namespace sim
