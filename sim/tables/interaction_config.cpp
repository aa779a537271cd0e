#include "sim/tables/interaction_config.h"

#include "lockstep/math/fixed_math.h"
#include "sim/model/frame.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

// Grasslands are tested in groups, one group per tick: row i is in group i % groupCount.
template <class T>
struct Grass {
    Grass() = default;
    Grass(const std::shared_ptr<InteractionConfig>& table, std::vector<T>& records, int32_t groupCount)
        : ById(BuildIndex(table, records, &T::Id)), Groups(std::min(records.size(), size_t(groupCount))) {
        for (size_t i = 0; i < records.size(); ++i) Groups[i % size_t(groupCount)].push_back(&records[i]);
    }
    const std::vector<const T*>* Group(int32_t group) const {
        return group < 0 || group >= int32_t(Groups.size()) ? nullptr : &Groups[size_t(group)];
    }
    TableIndex<T> ById;
    std::vector<std::vector<const T*>> Groups;
};

// Indexed tables of the loaded scene.
struct Scene {
    std::shared_ptr<const InteractionConfig> Table;
    Grass<CircularGrasslandData> Circular;
    Grass<PolygonGrasslandData> Polygon;
    TableIndex<TeleportData> Teleporters;
    TableIndex<BoosterData> Boosters;
    TableIndex<PropSpawnerData> PropSpawners;
    TableIndex<MachineData> Machines;
    TableIndex<ScoutData> Scouts;
    int32_t Teleporter1CD = -1;
    int32_t Teleporter2CD = -1;
    int32_t GrasslandInterval = 10;
};
PerScene<Scene> s_scene;

template <class T>
const T& GetOrFail(const TableIndex<T>& index, int32_t id, std::string_view message) {
    if (const T* found = index.Find(id)) return *found;
    throw common::Error(std::string(message) + std::to_string(id));
}

// Whether an edge passes above a point, for the crossing-number test. False if the point is on the edge, or has the
// same X as one of its ends.
bool PassesAbove(FixedVector2 start, FixedVector2 end, FixedVector2 point) {
    if (!((start.X < point.X && point.X < end.X) || (end.X < point.X && point.X < start.X))) return false;
    FixedNum slope = (start.Y - end.Y) / (start.X - end.X);
    return start.Y - slope * start.X + slope * point.X > point.Y;
}

} // namespace

REGISTER_ASSET(InteractionConfig);
void InteractionConfig::Read(const common::JsonValue& json) {
    ReadValue(json, *this);
    for (const char* list :
         {"CircularGrasslands", "PolygonGrasslands", "Teleporters", "Boosters", "Machines", "Constraints", "Scouts"})
        json.At(list); // these lists are required, even if empty
}

void InteractionConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<InteractionConfig>(f);
    Scene scene;
    scene.Table = table;
    scene.GrasslandInterval = std::max(1, table->GrasslandInterval);
    scene.Circular = {table, table->CircularGrasslands, scene.GrasslandInterval};
    scene.Polygon = {table, table->PolygonGrasslands, scene.GrasslandInterval};
    scene.Teleporters = BuildIndex(table, table->Teleporters, &TeleportData::Id);
    scene.Teleporter1CD = table->Teleporter1CD;
    scene.Teleporter2CD = table->Teleporter2CD;
    scene.Boosters = BuildIndex(table, table->Boosters, &BoosterData::id);
    scene.PropSpawners = BuildIndex(table, table->PropSpawners, &PropSpawnerData::id);
    scene.Machines = BuildIndex(table, table->Machines, &MachineData::id);
    scene.Scouts = BuildIndex(table, table->Scouts, &ScoutData::id);
    s_scene = std::move(scene);
    TransferSpeed1 = table->TransferSpeed;
}

#define ALL_OF(Name, Type, Field) \
    const std::vector<Type>& InteractionConfig::Name() { return RecordsOf(s_scene->Table, &InteractionConfig::Field); }
ALL_OF(GetCircularGrasslands, CircularGrasslandData, CircularGrasslands)
ALL_OF(GetPolygonGrasslands, PolygonGrasslandData, PolygonGrasslands)
ALL_OF(GetTeleporters, TeleportData, Teleporters)
ALL_OF(GetBoosterDict, BoosterData, Boosters)
ALL_OF(GetPropSpawnerDict, PropSpawnerData, PropSpawners)
ALL_OF(GetMachineDict, MachineData, Machines)
ALL_OF(GetConstraints, ConstraintData, Constraints)
#undef ALL_OF

int32_t InteractionConfig::GrasslandInterval1() { return s_scene->GrasslandInterval; }
const std::vector<const CircularGrasslandData*>* InteractionConfig::GetCGList(int32_t group) {
    return s_scene->Circular.Group(group);
}
const std::vector<const PolygonGrasslandData*>* InteractionConfig::GetPGList(int32_t group) {
    return s_scene->Polygon.Group(group);
}
const CircularGrasslandData* InteractionConfig::TryGetCircularGrasslandData(int32_t id) {
    return s_scene->Circular.ById.Find(id);
}
const PolygonGrasslandData* InteractionConfig::TryGetPolygonGrasslandData(int32_t id) {
    return s_scene->Polygon.ById.Find(id);
}

const TeleportData& InteractionConfig::GetTeleportData(int32_t id) {
    return GetOrFail(s_scene->Teleporters, id, "InteractionConfig__GetTeleporterData__error__");
}
const BoosterData& InteractionConfig::GetBoosterData(int32_t id) {
    return GetOrFail(s_scene->Boosters, id, "InteractionConfig__GetBoosterData__error__");
}
const PropSpawnerData& InteractionConfig::GetPropSpawnerData(int32_t id) {
    return GetOrFail(s_scene->PropSpawners, id, "InteractionConfig__GetPropSpawnerData__error__");
}
const MachineData& InteractionConfig::GetMachineData(int32_t id) {
    return GetOrFail(s_scene->Machines, id, "InteractionConfig__MachineData__error__");
}
const ScoutData& InteractionConfig::GetScoutData(int32_t id) { return s_scene->Scouts.GetOrEmpty(id); }

bool InteractionConfig::CanTriggerTeleporter(const FrameCore& f, int32_t lastTick, bool moving) {
    if (lastTick == 0) return true; // never teleported
    int32_t elapsed = f.Number() - lastTick;
    return (moving && elapsed > s_scene->Teleporter2CD) || elapsed >= s_scene->Teleporter1CD;
}

bool InteractionConfig::GetTeleportOutPoints(Frame& f, const std::vector<TeleportPointData>& exits,
                                             std::vector<TeleportPointData>& work, std::vector<FixedVector3>& points,
                                             int32_t count) {
    if (count == 0) return true;
    if (exits.empty()) return false;
    while (int32_t(points.size()) < count) {
        if (work.empty()) work = exits;
        int32_t sum = 0;
        for (const TeleportPointData& exit : work) sum += exit.Weight;
        int32_t drawn = f.RNGNext(0, sum);
        int32_t running = 0;
        auto picked = std::find_if(work.begin(), work.end(),
                                   [&](const TeleportPointData& exit) { return (running += exit.Weight) >= drawn; });
        if (picked == work.end()) picked = work.begin();
        points.push_back(picked->Point);
        work.erase(picked);
    }
    return true;
}

bool InteractionConfig::CheckIn(std::span<const FixedVector2> corners, FixedVector2 point) {
    int32_t crossings = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        crossings += PassesAbove(corners[i], corners[i + 1 == corners.size() ? 0 : i + 1], point);
    return crossings % 2 != 0;
}

bool InteractionConfig::IntersectionIsSingular(std::span<const LineData> lines, FixedVector2 point) {
    return GetIntersectionWithLines(lines, point) % 2 != 0;
}

int32_t InteractionConfig::GetIntersectionWithLines(std::span<const LineData> lines, FixedVector2 point) {
    int32_t crossings = 0;
    for (const LineData& line : lines) crossings += PassesAbove(line.start, line.end, point);
    return crossings;
}

bool InteractionConfig::CheckCircularIn(FixedVector2 center, FixedVector2 point, FixedNum distance) {
    return Distance(center, point) <= distance;
}

} // namespace sim
