#pragma once
#include <memory>
#include <vector>

#include "lockstep/assets/asset.h"
#include "lockstep/frame/components.h"
#include "lockstep/frame/random.h"

// Walking the map: meshes baked from its geometry, searches over them, and agents that follow paths. Fixed point
// throughout.
namespace lockstep {

class FrameCore;
class SimMap;

struct NavMeshData;

struct NavPolygon {
    std::vector<int32_t> Vertices; // in order around it; either way round
    int32_t Region = 0;            // 0 to 63: its bit in a NavRegionMask
};

// Convex polygons on the ground with their neighbours: polygons are joined where they share two vertices. Heights are
// ignored, and every point it gives lies at height 0. Safe to ask from any thread.
class NavigationMesh : public SimAsset {
  public:
    NavigationMesh();
    ~NavigationMesh() override;
    std::string_view ClassName() const override { return "NavigationMesh"; }
    void Read(const common::JsonValue& json) override;
    // What Read does with a file's lists. DataError for a polygon that isn't convex or names a vertex that isn't there.
    void Build(const std::vector<FixedVector2>& vertices, const std::vector<NavPolygon>& polygons);

    // A point within the radius that can be walked to from the centre, every part of the ground as likely as any other.
    // Always three draws. On a miss: the centre, and false.
    bool FindRandomPoint(FixedVector3 centre, FixedNum radius, SessionRandom& random, NavRegionMask regions,
                         FixedVector3* point) const;
    bool Contains(FixedVector3 point, NavRegionMask regions = NavRegionMask::Default()) const;
    // The nearest point on the mesh within the distance; a miss leaves the result alone.
    bool FindNearest(FixedVector3 point, FixedNum distance, NavRegionMask regions, FixedVector3* nearest) const;
    // The shortest way with its corners, both ends included; empty: no way. At most max corners: then the end is cut
    // off. Ends that lie beside the mesh, by no more than SnapDistance, are moved onto it.
    void FindPath(FixedVector3 from, FixedVector3 to, NavRegionMask regions, std::vector<FixedVector3>& corners,
                  int max) const;

    static constexpr FixedNum SnapDistance = 4;

  private:
    std::unique_ptr<NavMeshData> m_data;
};

class NavAgentSettings : public SimAsset {
  public:
    FixedNum Radius = FixedNum::FromRaw(26214);
    FixedNum StoppingDistance = FixedNum::FromRaw(13107); // nearer to a waypoint than this: reached
    int32_t RepathTicks = 0;                              // 0: only when asked
    RECORD(NavAgentSettings, 0, Radius, StoppingDistance, RepathTicks)
    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
};

// One per session. What a step does depends on the frame and the map only.
class NavEngine {
  public:
    explicit NavEngine(const SimMap* map);
    ~NavEngine();
    // Searches for agents that asked for it, then raises WaypointReached, SearchFailed and MoveAgent for those on a
    // path.
    void Step(FrameCore& frame);
    int MeshIndex(const NavigationMesh* mesh) const; // among the map's; -1: not one of them

  private:
    struct Scratch;
    static void SearchPath(Scratch& step, EntityHandle entity);
    static void Follow(FrameCore& frame, EntityHandle entity);
    std::unique_ptr<Scratch> m_scratch;
};

// Bits of the flags that come with a reached waypoint.
enum class WaypointFlags : int {
    None = 0,
    Target = 1, // the end of a path that leads to the target itself, not just near it
    Start = 2,
    End = 4,
};

// An entity's own path finder; callable from the slice that updates the entity. Searching happens in the navigation
// step.
namespace Pathfinder {
PathfinderComponent Create(FrameCore& frame, EntityHandle entity, const NavAgentSettings* agent);
// An unchanged target doesn't search again. The path to an old target is gone at once.
void SetTarget(FrameCore& frame, EntityHandle entity, FixedVector3 point, const NavigationMesh* mesh);
void ForceRepath(FrameCore& frame, EntityHandle entity); // nothing when it has nowhere to go
void Stop(FrameCore& frame, EntityHandle entity);        // ends following and forgets the path
bool IsActive(const PathfinderComponent& p);             // searching or on its way
int WaypointCount(const PathfinderComponent& p);
// 0: the start side, the last: the end of the path. Outside the path: the nearer end; the target without one.
FixedVector3 GetWaypoint(const PathfinderComponent& p, int index);
WaypointFlags GetWaypointFlags(const PathfinderComponent& p, int index);
} // namespace Pathfinder

} // namespace lockstep
