#pragma once
#include "sim/model/core.h"
#include "sim/tables/table.h"

// The stages of a scene's shrinking poison circle.
namespace sim {

struct PoisonCircleData {
    int32_t Id = 0;
    std::string Name;
    FixedNum MaxRadius;
    FixedNum MinRadius;       // what the stage shrinks to
    int32_t ShrinkTime = 30;  // 0: it never shrinks
    int32_t WaitingTime = 30; // before it shrinks; a running stage may wait longer, see PoisonCircle
    FixedVector3 CenterPosition;
    int32_t HarmVal = 0; // per mille
    RECORD(PoisonCircleData, 0, Id, Name, MaxRadius, MinRadius, ShrinkTime, WaitingTime, CenterPosition, HarmVal)
};

class PoisonCircleConfig : public SimAsset {
  public:
    FixedNum FirstCircleRadius;
    FixedNum PoisonCircleCoefficient;
    FixedVector3 CenterPosition;
    int32_t FirstCircleDelayTime = 0; // below 0: never shrinks
    int32_t HarmInterval = 60;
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
    static int32_t GetMaxIndex();                                             // -1 without stages
    static const PoisonCircleData* GetPoisonCircleDataByIndex(int32_t index); // null beyond the last
    static FixedNum GetFinalCircleRadius();
    // A point in the next safe circle for the entity: the start when it is safe, zero when none is found. A zero start
    // is the entity's position.
    static FixedVector3 GetSafePoint(ThreadFrameView f, EntityHandle entity, FixedVector3 start);
};

} // namespace sim
