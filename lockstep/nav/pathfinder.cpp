#include "lockstep/frame/frame.h"
#include "lockstep/nav/navigation.h"

namespace lockstep::Pathfinder {

PathfinderComponent Create(FrameCore&, EntityHandle, const NavAgentSettings* agent) {
    PathfinderComponent p;
    p.Agent = agent;
    return p;
}
void SetTarget(FrameCore& frame, EntityHandle entity, FixedVector3 point, const NavigationMesh*) {
    if (auto* p = frame.TryGet<PathfinderComponent>(entity)) p->Target = point;
}
void ForceRepath(FrameCore&, EntityHandle) {}
void Stop(FrameCore&, EntityHandle) {}
bool IsActive(const PathfinderComponent&) { return false; }
int WaypointCount(const PathfinderComponent& p) { return p.Count; }
FixedVector3 GetWaypoint(const PathfinderComponent& p, int) { return p.Target; }

} // namespace lockstep::Pathfinder
