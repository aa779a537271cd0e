#pragma once
#include <memory>
#include <vector>

#include "lockstep/assets/asset.h"
#include "lockstep/frame/components.h"
#include "lockstep/frame/random.h"

// Navigation: meshes baked from the map's geometry, path searches, and agents that follow paths. All in fixed point.
namespace lockstep {

class FrameCore;
class SimMap;

struct NavMeshData;

struct NavPolygon {
    std::vector<int32_t> Vertices; // in order around the polygon, in either direction
    int32_t Region = 0;            // 0 to 63, the bit in NavRegionMask
};

// Connected convex polygons on the ground: two polygons are neighbours if they share two vertices. Heights are ignored;
// all returned points are at height 0. Thread-safe.
class NavigationMesh : public SimAsset {
  public:
    NavigationMesh();
    ~NavigationMesh() override;
    std::string_view ClassName() const override { return "NavigationMesh"; }
    void Read(const common::JsonValue& json) override;
    // Builds the mesh. DataError for invalid polygons, such as concave ones.
    void Build(const std::vector<FixedVector2>& vertices, const std::vector<NavPolygon>& polygons);

    // Finds a uniformly distributed point within the radius that can be reached from the centre. Always draws three
    // random numbers. False: there is none, and point is the centre.
    bool FindRandomPoint(FixedVector3 centre, FixedNum radius, SessionRandom& random, NavRegionMask regions,
                         FixedVector3* point) const;
    bool Contains(FixedVector3 point, NavRegionMask regions = NavRegionMask::Default()) const;
    // The nearest point on the mesh within the distance. False: there is none, and `nearest` is unchanged.
    bool FindNearest(FixedVector3 point, FixedNum distance, NavRegionMask regions, FixedVector3* nearest) const;
    // The corners of the shortest path, including both ends; empty: there is none. Only the first `max` corners are
    // returned. Ends off the mesh by up to SnapDistance are moved onto it.
    void FindPath(FixedVector3 from, FixedVector3 to, NavRegionMask regions, std::vector<FixedVector3>& corners,
                  int max) const;

    static constexpr FixedNum SnapDistance = 4;

  private:
    std::unique_ptr<NavMeshData> m_data;
};

class NavAgentSettings : public SimAsset {
  public:
    FixedNum Radius = FixedNum(2) / 5;
    FixedNum StoppingDistance = FixedNum(1) / 5; // distance at which a waypoint counts as reached
    int32_t RepathTicks = 0;                     // ticks after which to search again; 0: never
    RECORD(NavAgentSettings, 0, Radius, StoppingDistance, RepathTicks)
    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
};

// Guides the agents along their paths, in all frames of a session. Holds no state between steps.
class NavEngine {
  public:
    explicit NavEngine(const SimMap* map);
    ~NavEngine();
    // Searches paths for agents that need one, then raises WaypointReached, SearchFailed and MoveAgent.
    void Step(FrameCore& frame);
    int MeshIndex(const NavigationMesh* mesh) const; // index of one of the map's meshes; -1: not found

  private:
    struct Scratch;
    static void SearchPath(Scratch& step, EntityHandle entity);
    static void Follow(FrameCore& frame, EntityHandle entity);
    std::unique_ptr<Scratch> m_scratch;
};

// Flags of a waypoint, passed to WaypointReached.
enum class WaypointFlags : int {
    None = 0,
    Target = 1, // the path ends at the target itself, not just near it
    Start = 2,
    End = 4,
};

// Functions for an entity's PathfinderComponent. They may be called from the slice that updates the entity. Paths are
// searched in the next navigation step.
namespace Pathfinder {
PathfinderComponent Create(FrameCore& frame, EntityHandle entity, const NavAgentSettings* agent);
// Sends the agent to a point. Does nothing if the agent is on its way there or stands there already. A new target drops
// the old path at once.
void SetTarget(FrameCore& frame, EntityHandle entity, FixedVector3 point, const NavigationMesh* mesh);
void ForceRepath(FrameCore& frame, EntityHandle entity); // does nothing if the agent is idle
void Stop(FrameCore& frame, EntityHandle entity);        // stops the agent and drops its path
bool IsActive(const PathfinderComponent& p);             // searching or following a path
int WaypointCount(const PathfinderComponent& p);
// The waypoint at an index, clamped to the path; the target if there is no path.
FixedVector3 GetWaypoint(const PathfinderComponent& p, int index);
WaypointFlags GetWaypointFlags(const PathfinderComponent& p, int index);
} // namespace Pathfinder

} // namespace lockstep
