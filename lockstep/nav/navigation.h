#pragma once
#include <memory>
#include <vector>

#include "lockstep/assets/asset.h"
#include "lockstep/frame/components.h"
#include "lockstep/frame/random.h"

// Walking the map: meshes baked from its geometry, searches over them, and agents that follow paths. Fixed point throughout.
namespace lockstep {

class FrameCore;
class SimMap;

// Convex polygons on the ground with their neighbours.
class NavigationMesh : public SimAsset {
  public:
    NavigationMesh();
    ~NavigationMesh() override;
    std::string_view ClassName() const override { return "NavigationMesh"; }
    void Read(const common::JsonValue& json) override;

    // A reachable point within the radius. The draws it takes are the same on every peer. On a miss: the centre, and false.
    bool FindRandomPoint(FixedVector3 centre, FixedNum radius, SessionRandom& random, NavRegionMask regions, FixedVector3* point) const;
    bool Contains(FixedVector3 point, NavRegionMask regions = NavRegionMask::Default()) const;
    // The nearest point on the mesh within the distance.
    bool FindNearest(FixedVector3 point, FixedNum distance, NavRegionMask regions, FixedVector3* nearest) const;
    // The shortest way with its corners, both ends included; empty: no way. At most max corners: then the end is cut off.
    void FindPath(FixedVector3 from, FixedVector3 to, NavRegionMask regions, std::vector<FixedVector3>& corners, int max) const;

  private:
    friend class NavigationBaker;
    struct Data;
    std::unique_ptr<Data> m_data;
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

// One per session.
class NavEngine {
  public:
    explicit NavEngine(const SimMap* map);
    ~NavEngine();
    // Searches for agents that asked for it, then raises WaypointReached, SearchFailed and MoveAgent for those on a path.
    void Step(FrameCore& frame);

  private:
    struct Scratch;
    std::unique_ptr<Scratch> m_scratch;
};

// Bits of the flags that come with a reached waypoint.
enum class WaypointFlags : int { None = 0, Start = 1, End = 2 };

// An entity's own path finder; callable from the slice that updates the entity. Searching happens in the navigation step.
namespace Pathfinder {
PathfinderComponent Create(FrameCore& frame, EntityHandle entity, const NavAgentSettings* agent);
// An unchanged target doesn't search again.
void SetTarget(FrameCore& frame, EntityHandle entity, FixedVector3 point, const NavigationMesh* mesh);
void ForceRepath(FrameCore& frame, EntityHandle entity);
void Stop(FrameCore& frame, EntityHandle entity); // ends following and forgets the path
bool IsActive(const PathfinderComponent& p);
int WaypointCount(const PathfinderComponent& p);
// 0: the start side, the last: the end of the path. Outside the path: the nearer end; the target without one.
FixedVector3 GetWaypoint(const PathfinderComponent& p, int index);
} // namespace Pathfinder

} // namespace lockstep
