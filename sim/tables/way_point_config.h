#pragma once
#include "sim/tables/table.h"

// Way points of a scene, and the patrol paths of NPCs along them.
namespace sim {

enum class PathType : int32_t { Commute, Loop };
ENUM_NAMES(PathType, Commute, Loop)

struct WayPointData {
    int32_t Id = 0; // also its index in the table
    FixedVector3 Point;
    std::vector<int32_t> LinkIds; // a link in one direction is enough
    RECORD(WayPointData, 0, Id, Point, LinkIds)
};

struct WayPointPath {
    int32_t Id = 0; // also its index in the table
    int32_t IdleFrame = 0;
    sim::PathType PathType{};
    std::vector<int32_t> WayPoints; // truncated at the first way point that isn't linked to the next
    RECORD(WayPointPath, 0, Id, IdleFrame, PathType, WayPoints)

    int32_t GetWayPointId(int32_t index) const;
    int32_t GetWayPointIndex(int32_t id) const;
};

class WayPointConfig : public SimAsset {
  public:
    std::vector<WayPointData> WayPointDatas;
    std::vector<WayPointPath> WayPointPaths;
    TABLE(WayPointConfig, WayPointDatas, WayPointPaths)

    static void InitConfig(FrameCore& f);
    static const WayPointData& GetWayPoint(int32_t id);
    static FixedVector3 GetWayPointPosition(int32_t id);
    static const WayPointPath& GetWayPointPath(int32_t id);
    static bool CheckWayPointLink(const WayPointData& a, const WayPointData& b);
};

} // namespace sim
