#include "sim/tables/way_point_config.h"

#include "common/log.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::vector<WayPointData>> s_wayPoints; // by id
PerScene<std::vector<WayPointPath>> s_wayPointPaths;

template <class T>
const T& At(const std::vector<T>& list, int32_t index, std::string_view message) {
    if (index < 0 || index >= int32_t(list.size())) FailWithKey(message, KeyText(index));
    return list[size_t(index)];
}
constexpr std::string_view MissingWayPoint = "WayPointConfig__GetWayPoint__NotFound__";

// Sorts the rows by id. Ids must be the indices 0 to count - 1.
template <class T>
std::vector<T> SortedById(const WayPointConfig& table, const std::vector<T>& records) {
    std::vector<T> placed(records.size());
    std::vector<bool> taken(records.size());
    for (const T& record : records) {
        if (record.Id < 0 || record.Id >= int32_t(records.size()))
            throw common::IndexOutOfRangeError(LocationOf(table, &record.Id) + ": " + std::to_string(record.Id) +
                                               " is not an index of the list");
        if (taken[size_t(record.Id)]) // ids must be unique, or an index would have no row
            throw common::ArgumentError(LocationOf(table, &record.Id) + ": another record has this id");
        taken[size_t(record.Id)] = true;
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
    std::vector<WayPointData> points = SortedById(*table, table->WayPointDatas);
    std::vector<WayPointPath> paths = SortedById(*table, table->WayPointPaths);
    for (const WayPointPath& given : table->WayPointPaths) {
        const std::vector<int32_t>& ids = given.WayPoints;
        if (ids.empty()) throw common::IndexOutOfRangeError(LocationOf(*table, &ids) + ": a path needs a way point");
        auto pointAt = [&](size_t place) -> const WayPointData& {
            try {
                return At(points, ids[place], MissingWayPoint);
            } catch (const common::Error&) {
                FailAt(LocationOf(*table, &ids[place]));
            }
        };
        pointAt(0);
        for (size_t j = 0; j + 1 < ids.size(); ++j) {
            if (CheckWayPointLink(pointAt(j), pointAt(j + 1))) continue;
            common::SimLog::Info("WayPointPath[{0}] Link Error! Total Count: {1} Linked Count: {2}", given.Id,
                                 ids.size(), j + 1);
            paths[size_t(given.Id)].WayPoints.resize(j + 1);
            break;
        }
    }
    s_wayPoints = std::move(points);
    s_wayPointPaths = std::move(paths);
}

const WayPointData& WayPointConfig::GetWayPoint(int32_t id) { return At(*s_wayPoints, id, MissingWayPoint); }
FixedVector3 WayPointConfig::GetWayPointPosition(int32_t id) {
    return At(*s_wayPoints, id, "WayPointConfig__GetWayPointPosition__NotFound__").Point;
}
const WayPointPath& WayPointConfig::GetWayPointPath(int32_t id) {
    return At(*s_wayPointPaths, id, "WayPointConfig__GetWayPointPath__NotFound__");
}

bool WayPointConfig::CheckWayPointLink(const WayPointData& a, const WayPointData& b) {
    return Contains(a.LinkIds, b.Id) || Contains(b.LinkIds, a.Id);
}

} // namespace sim
