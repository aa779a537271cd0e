#pragma once
#include "sim/tables/table.h"

// Air drops of a scene, and their possible landing points.
namespace sim {

struct AirDropData {
    int32_t Id = 0;
    std::string Name;
    int32_t StartTime = 0;
    int32_t EndTime = 0;
    int32_t PropBoxId = 0;
    int32_t GraphId = 0;
    RECORD(AirDropData, 0, Id, Name, StartTime, EndTime, PropBoxId, GraphId)
};

struct AirdropPoint {
    int32_t Id = 0;
    FixedVector3 Point;
    RECORD(AirdropPoint, 0, Id, Point)
};

class AirdropConfig : public SimAsset {
  public:
    std::vector<AirDropData> AirDrops;
    std::vector<AirdropPoint> Points;
    TABLE(AirdropConfig, AirDrops, Points)

    static void InitConfig(FrameCore& f);
    static const std::vector<AirDropData>& GetAllAirdrop();
    static const std::vector<AirdropPoint>& AllPoints();
    static const AirDropData& GetAirdropDataById(int32_t id);
    static const AirdropPoint& GetAirdropPointById(int32_t id);
    // Appends the points whose horizontal distance to the centre is below the radius.
    static void GetAirDropPointsInCircleArea(FixedVector3 center, FixedNum radius, std::vector<AirdropPoint>& back);
};

} // namespace sim
