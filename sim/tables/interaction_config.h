#pragma once
#include <span>

#include "sim/tables/table.h"

// Interactables and zones of a scene: grasslands, teleporters, boosters, prop spawners, machines, forbidden zones and
// scouts, with shared geometry functions. 2D points are X and Z in world space.
namespace sim {

struct LineData {
    FixedVector2 start, end;
    RECORD(LineData, 0, start, end)
};

struct CircularGrasslandData {
    int32_t Id = 0;
    FixedVector3 Position;
    FixedNum Radius;
    int32_t EnterEffectId = 0;
    bool IsTemp = false;
    RECORD(CircularGrasslandData, 0, Id, Position, Radius, EnterEffectId, IsTemp)
};

// A polygonal zone. World points, centre, radius and lines are read from the file, not derived from the local points.
struct ConstraintData {
    int32_t Id = 0;
    FixedVector3 Position;
    FixedVector3 Angles;
    std::vector<FixedVector2> Points;
    FixedNum Radius; // radius of a circle around WorldCenterPoint that contains the zone
    FixedVector2 CenterPoint;
    std::vector<FixedVector2> WorldPoints;
    FixedVector2 WorldCenterPoint;
    std::vector<LineData> Lines;
    RECORD(ConstraintData, 0, Id, Position, Angles, Points, Radius, CenterPoint, WorldPoints, WorldCenterPoint, Lines)
};

struct PolygonGrasslandData : ConstraintData {
    int32_t EnterEffectId = 0;
    bool IsTemp = false;
    RECORD_OF(ConstraintData, PolygonGrasslandData, 0, EnterEffectId, IsTemp)
};

struct TeleportPointData {
    FixedVector3 Point;
    int32_t Weight = 0;
    RECORD(TeleportPointData, 0, Point, Weight)
};

struct TeleportData {
    int32_t Id = 0;
    FixedNum Distance;
    int32_t Time = 0;
    bool IsEternal = false;
    int32_t Count = 0; // number of avatars that are sent to OutPoints, the others go to OtherPoints; below 1: all
    FixedVector3 Point;
    FixedVector3 Angles;
    std::vector<TeleportPointData> OutPoints;
    std::vector<TeleportPointData> OtherPoints;
    RECORD(TeleportData, 0, Id, Distance, Time, IsEternal, Count, Point, Angles, OutPoints, OtherPoints)
};

struct BoosterData {
    int32_t id = 0;
    FixedNum radius;
    FixedVector3 position;
    int32_t graphId = 0;
    int32_t time = 0;
    int32_t interval = 0;
    RECORD(BoosterData, 0, id, radius, position, graphId, time, interval)
};

struct PropSpawnerData {
    int32_t id = 0;
    FixedNum radius;
    FixedVector3 position;
    int32_t propId = 0;
    int32_t interval = 0;
    int32_t val = 0;
    int32_t waiting = 0;
    int32_t initCoolDown = 0;
    RECORD(PropSpawnerData, 0, id, radius, position, propId, interval, val, waiting, initCoolDown)
};

struct MachineData {
    int32_t id = 0;
    FixedNum radius;
    FixedVector3 point;
    int32_t cd = 0;
    int32_t time = 0;
    int32_t useCount = 0; // number of uses; 0: 10000
    bool isSingle = false;
    bool actPoison = false;
    int32_t graphId = 0;
    int32_t graphDuration = 0;
    RECORD(MachineData, 0, id, radius, point, cd, time, useCount, isSingle, actPoison, graphId, graphDuration)
};

struct ScoutData {
    int32_t id = 0;
    FixedNum radius;
    FixedVector3 position;
    FixedVector3 angles;
    std::vector<FixedVector3> points;
    int32_t count = 0;
    int32_t duration = 0;
    int32_t interval = 0;
    std::string keyName;
    bool includeInvisible = false;
    RECORD(ScoutData, 0, id, radius, position, angles, points, count, duration, interval, keyName, includeInvisible)

    bool IsNull() const { return id == 0; }
};

class InteractionConfig : public SimAsset {
  public:
    int32_t GrasslandInterval = 10; // number of groups of grasslands; one group is tested per tick
    std::vector<CircularGrasslandData> CircularGrasslands;
    std::vector<PolygonGrasslandData> PolygonGrasslands;
    int32_t Teleporter1CD = 60;
    int32_t Teleporter2CD = 30; // cooldown for avatars that move
    FixedNum TransferSpeed = FixedNum(1) / 10;
    std::vector<TeleportData> Teleporters;
    std::vector<BoosterData> Boosters;
    std::vector<PropSpawnerData> PropSpawners;
    std::vector<MachineData> Machines;
    std::vector<ConstraintData> Constraints;
    std::vector<ScoutData> Scouts;
    TABLE(InteractionConfig, GrasslandInterval, CircularGrasslands, PolygonGrasslands, Teleporter1CD, Teleporter2CD,
          TransferSpeed, Teleporters, Boosters, PropSpawners, Machines, Constraints, Scouts)

    static inline PerScene<FixedNum> TransferSpeed1;

    static void InitConfig(FrameCore& f);
    // All rows of a kind, in table order.
    static const std::vector<CircularGrasslandData>& GetCircularGrasslands();
    static const std::vector<PolygonGrasslandData>& GetPolygonGrasslands();
    static const std::vector<TeleportData>& GetTeleporters();
    static const std::vector<BoosterData>& GetBoosterDict();
    static const std::vector<PropSpawnerData>& GetPropSpawnerDict();
    static const std::vector<MachineData>& GetMachineDict();
    static const std::vector<ConstraintData>& GetConstraints();

    static int32_t GrasslandInterval1(); // at least 1
    // Grasslands of a group; null: no such group.
    static const std::vector<const CircularGrasslandData*>* GetCGList(int32_t group);
    static const std::vector<const PolygonGrasslandData*>* GetPGList(int32_t group);

    static const CircularGrasslandData* TryGetCircularGrasslandData(int32_t id); // null: not found
    static const PolygonGrasslandData* TryGetPolygonGrasslandData(int32_t id);
    static const TeleportData& GetTeleportData(int32_t id);
    static const BoosterData& GetBoosterData(int32_t id);
    static const PropSpawnerData& GetPropSpawnerData(int32_t id);
    static const MachineData& GetMachineData(int32_t id);
    static const ScoutData& GetScoutData(int32_t id); // all zero if not found

    static bool CanTriggerTeleporter(const FrameCore& f, int32_t lastTick, bool moving);
    // Draws exits by weight until `points` has `count` of them. No exit repeats until all were used; `work` holds the
    // unused ones. Returns false if there are no exits. Simulation thread only.
    static bool GetTeleportOutPoints(Frame& f, const std::vector<TeleportPointData>& exits,
                                     std::vector<TeleportPointData>& work, std::vector<FixedVector3>& points,
                                     int32_t count);

    // Whether the point is inside the polygon.
    static bool CheckIn(std::span<const FixedVector2> corners, FixedVector2 point);
    // Whether the point is inside the polygon with these edges.
    static bool IntersectionIsSingular(std::span<const LineData> lines, FixedVector2 point);
    // Number of edges that pass above the point, towards +Z.
    static int32_t GetIntersectionWithLines(std::span<const LineData> lines, FixedVector2 point);
    // Whether the point is inside the circle or on its edge.
    static bool CheckCircularIn(FixedVector2 center, FixedVector2 point, FixedNum distance);
};

} // namespace sim
