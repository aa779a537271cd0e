#include "lockstep/frame/frame.h"
#include "lockstep/nav/navigation.h"

namespace lockstep::Pathfinder {
namespace {

// False after the agent was moved away from the end of its path: then the same target needs a new path.
bool StandsAtEnd(const FrameCore& frame, EntityHandle entity, const PathfinderComponent& p) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    return pose && Distance(pose->Position.XZ(), p.Waypoints[size_t(p.Count - 1)].XZ()) < FixedNum::Half();
}

} // namespace

PathfinderComponent Create(FrameCore&, EntityHandle, const NavAgentSettings* agent) {
    PathfinderComponent p;
    p.Agent = agent;
    return p;
}

void SetTarget(FrameCore& frame, EntityHandle entity, FixedVector3 point, const NavigationMesh* mesh) {
    PathfinderComponent* p = frame.TryGet<PathfinderComponent>(entity);
    const int index = frame.Context().Navigation().MeshIndex(mesh);
    if (!p || index < 0) return;
    if (point == p->Target && index == p->Mesh) {
        if (IsActive(*p) || (p->State == PathState::Arrived && StandsAtEnd(frame, entity, *p))) return;
    } else {
        p->Count = p->Current = 0;
    }
    p->Target = point;
    p->Mesh = index;
    p->State = PathState::Searching;
}

void ForceRepath(FrameCore& frame, EntityHandle entity) {
    PathfinderComponent* p = frame.TryGet<PathfinderComponent>(entity);
    if (p && p->State != PathState::Idle) p->State = PathState::Searching;
}

void Stop(FrameCore& frame, EntityHandle entity) {
    PathfinderComponent* p = frame.TryGet<PathfinderComponent>(entity);
    if (!p) return;
    p->State = PathState::Idle;
    p->Count = p->Current = 0;
}

bool IsActive(const PathfinderComponent& p) {
    return p.State == PathState::Searching || p.State == PathState::Following;
}

int WaypointCount(const PathfinderComponent& p) { return p.Count; }

FixedVector3 GetWaypoint(const PathfinderComponent& p, int index) {
    return p.Count == 0 ? p.Target : p.Waypoints[size_t(std::clamp(index, 0, p.Count - 1))];
}

WaypointFlags GetWaypointFlags(const PathfinderComponent& p, int index) {
    if (index < 0 || index >= p.Count) return WaypointFlags::None;
    return WaypointFlags((index == 0 ? int(WaypointFlags::Start) : 0) | (index == p.Count - 1 ? p.EndFlags : 0));
}

} // namespace lockstep::Pathfinder
