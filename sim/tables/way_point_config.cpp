#include "sim/tables/way_point_config.h"

#include "common/log.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

std::vector<WayPointData> s_wayPoints; // by id
std::vector<WayPointPath> s_wayPointPaths;
TableStatics s_statics(TableStatics::Of::Scene, s_wayPoints, s_wayPointPaths);

template <class T>
const T& At(const std::vector<T>& list, int32_t index, std::string_view message) {
    if (index < 0 || index >= int32_t(list.size())) FailWithKey(message, KeyText(index));
    return list[size_t(index)];
}
constexpr std::string_view MissingWayPoint = "WayPointConfig__GetWayPoint__NotFound__";

// Ids are places: each record goes to its own.
template <class T>
std::vector<T> ByPlace(const SimAsset& table, const std::vector<T>& records) {
    std::vector<T> placed(records.size());
    for (const T& record : records) {
        if (record.Id < 0 || record.Id >= int32_t(records.size()))
            throw common::IndexOutOfRangeError(table.Path + ": the id " + std::to_string(record.Id) +
                                               " is no place in its list");
        placed[size_t(record.Id)] = record;
    }
    return placed;
}

bool Contains(const std::vector<int32_t>& list, int32_t id) {
    return std::find(list.begin(), list.end(), id) != list.end();
}

} // namespace

TABLE_ASSET(WayPointConfig)

int32_t WayPointPath::GetWayPointId(int32_t index) const {
    return At(WayPoints, index, "WayPointPath__GetWayPointId__NotFound__");
}

int32_t WayPointPath::GetWayPointIndex(int32_t id) const {
    auto found = std::find(WayPoints.begin(), WayPoints.end(), id);
    if (found == WayPoints.end()) FailWithKey("WayPointPath__GetWayPointIndex__NotFound__", KeyText(id));
    return int32_t(found - WayPoints.begin());
}

void WayPointConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<WayPointConfig>(f);
    std::vector<WayPointData> points = ByPlace(*table, table->WayPointDatas);
    std::vector<WayPointPath> paths = ByPlace(*table, table->WayPointPaths);
    for (const WayPointPath& given : table->WayPointPaths) {
        std::vector<int32_t>& ids = paths[size_t(given.Id)].WayPoints;
        if (ids.empty())
            throw common::IndexOutOfRangeError(table->Path + ": the path " + std::to_string(given.Id) +
                                               " has no way points");
        At(points, ids[0], MissingWayPoint);
        for (size_t j = 0; j + 1 < ids.size(); ++j) {
            if (CheckWayPointLink(At(points, ids[j], MissingWayPoint), At(points, ids[j + 1], MissingWayPoint)))
                continue;
            common::SimLog::Info("WayPointPath[{0}] Link Error! Total Count: {1} Linked Count: {2}", given.Id,
                                 ids.size(), j + 1);
            ids.resize(j + 1);
        }
    }
    s_wayPoints = std::move(points);
    s_wayPointPaths = std::move(paths);
}

const WayPointData& WayPointConfig::GetWayPoint(int32_t id) { return At(s_wayPoints, id, MissingWayPoint); }
FixedVector3 WayPointConfig::GetWayPointPosition(int32_t id) {
    return At(s_wayPoints, id, "WayPointConfig__GetWayPointPosition__NotFound__").Point;
}
const WayPointPath& WayPointConfig::GetWayPointPath(int32_t id) {
    return At(s_wayPointPaths, id, "WayPointConfig__GetWayPointPath__NotFound__");
}

bool WayPointConfig::CheckWayPointLink(const WayPointData& a, const WayPointData& b) {
    return Contains(a.LinkIds, b.Id) || Contains(b.LinkIds, a.Id);
}

} // namespace sim
