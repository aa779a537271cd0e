#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Where abilities and thrown props may land, and what an aim turns into there.
namespace sim {

enum class ConditionOverlapType : int32_t { None, Rect, Circular };
ENUM_NAMES(ConditionOverlapType, None, Rect, Circular)

struct ConditionData {
    int32_t Id = 0;
    bool IsCanSituGenerate = false; // may be used on the spot, without an aim
    bool IsPenetrate = false;       // needs no line of sight
    FixedNum CorrectDistance;       // kept from what blocks the way
    ConditionOverlapType Type{};    // of the footprint
    FixedVector2 Extents;           // X: the radius of a circle; else half sizes
    bool IsFixedFace = false;
    FixedVector3 FaceDirection;
    FixedNum EndCorrectDistance; // how far around the target a better point is looked for
    int32_t EndCorrectNum = 0;   // hits examined per ray of that; below 1: not looked for
    bool CorrectIndicator = false;
    FixedNum RayHeight;
    FixedNum ThrowRayHeight;
    RECORD(ConditionData, 0, Id, IsCanSituGenerate, IsPenetrate, CorrectDistance, Type, Extents, IsFixedFace,
           FaceDirection, EndCorrectDistance, EndCorrectNum, CorrectIndicator, RayHeight, ThrowRayHeight)
};

// What an aim turned into. The target lies at caster + Direction * distance.
struct AimResult {
    bool CanUse = false;
    FixedVector2 Direction;
    FixedVector2 CoDir;   // the direction that the indicator shows
    FixedVector3 Forward; // where the footprint looks
};

class ConditionConfig : public SimAsset {
  public:
    FixedNum OverlapHeight = FixedNum::Half();
    FixedNum CorrectRayHeight = FixedNum::FromRaw(26214);
    FixedNum RayHeight = 1;
    FixedNum ThrowRayHeight = 3;
    std::vector<ConditionData> Conditions;
    TABLE(ConditionConfig, OverlapHeight, CorrectRayHeight, RayHeight, ThrowRayHeight, Conditions)

    static FixedNum GetRayHeight(bool isThrow);
    static FixedNum GetCorrectRayHeight();
    static FixedNum GetOverlapHeight();

    static void InitConfig(FrameCore& f);
    static const ConditionData& GetData(int32_t conditionId);

    // conditionId 0: without a record, only forbidden zones count.
    static AimResult GetConditionV2(ThreadFrameView f, EntityHandle entity, int32_t conditionId, FixedVector2 direction,
                                    FixedNum distance, bool isThrow);
    static bool InConstraint(FixedVector2 point); // in a forbidden zone of the scene
    // Pulls a point back towards the start; isLimit: not past it.
    static FixedVector2 CorrectPoint(FixedVector2 point, FixedVector2 startPoint, FixedNum distance, bool isLimit);
    // Whether the footprint fits there for a team.
    static bool PointCanUse(ThreadFrameView f, FixedVector2 point, const ConditionData& data, FixedVector3 forward,
                            int32_t flag);
};

} // namespace sim
