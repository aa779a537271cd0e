#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// Stages of the shrinking poison circle in a scene.
namespace sim {

struct PoisonCircleData {
    int32_t Id = 0;
    std::string Name;
    FixedNum MaxRadius;
    FixedNum MinRadius;       // radius at the end of the stage
    int32_t ShrinkTime = 30;  // in ticks; 0: the circle doesn't shrink
    int32_t WaitingTime = 30; // ticks before the shrinking begins; graphs can extend it, see PoisonCircle
    FixedVector3 CenterPosition;
    int32_t HarmVal = 0; // in per mille of the total health
    RECORD(PoisonCircleData, 0, Id, Name, MaxRadius, MinRadius, ShrinkTime, WaitingTime, CenterPosition, HarmVal)
};

class PoisonCircleConfig : public SimAsset {
  public:
    FixedNum FirstCircleRadius;
    FixedNum PoisonCircleCoefficient;
    FixedVector3 CenterPosition;
    int32_t FirstCircleDelayTime = 0; // in ticks; below 0: the circle never shrinks
    int32_t HarmInterval = 60;        // in ticks
    int32_t GraphId = 0;
    std::vector<PoisonCircleData> PoisonCircles;
    TABLE(PoisonCircleConfig, FirstCircleRadius, PoisonCircleCoefficient, CenterPosition, FirstCircleDelayTime,
          HarmInterval, GraphId, PoisonCircles)

    static inline PerScene<int32_t> HarmInterval1; // at least 1 once loaded
    static FixedNum GetFirstCircleRadius();
    static FixedNum GetCoefficient();
    static FixedVector3 GetCenterPosition();
    static int32_t GetGraphId();
    static int32_t GetFirstCircleDelayTime();

    static void InitConfig(FrameCore& f);
    static int32_t GetMaxIndex();                                             // -1 if there are no stages
    static const PoisonCircleData* GetPoisonCircleDataByIndex(int32_t index); // null after the last stage
    static FixedNum GetFinalCircleRadius();
    // A reachable point for the entity in the next safe circle: `start` if that is safe, zero if none is found. If
    // start is zero, the entity's position is used.
    static FixedVector3 GetSafePoint(ThreadFrameView f, EntityHandle entity, FixedVector3 start);
};

} // namespace sim
