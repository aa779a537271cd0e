#include "common/profiler.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/frame.h"
#include "lockstep/nav/navigation.h"

namespace lockstep {
namespace {

// An agent further than LostDistance from its path, because it was pushed, say, searches again, but only LostInterval
// after the last search.
constexpr FixedNum LostDistance = 1;
constexpr int LostInterval = 10; // ticks

const NavAgentSettings& SettingsOf(const FrameCore& frame, const PathfinderComponent& p) {
    static const NavAgentSettings usual;
    const NavAgentSettings* found = p.Agent.IsValid() ? frame.Assets().Find<NavAgentSettings>(p.Agent) : nullptr;
    return found ? *found : usual;
}

bool IsLost(const PathfinderComponent& p, FixedVector2 position) {
    if (p.Current == 0) return false;
    FixedVector2 start = p.Waypoints[size_t(p.Current - 1)].XZ(), segment = p.Waypoints[size_t(p.Current)].XZ() - start;
    FixedNum t = Clamp01(Dot(position - start, segment) / segment.SqrLength());
    return Distance(position, start + segment * t) > LostDistance;
}

// Near the waypoint, or just past it, as fast agents may skip the exact position.
bool HasReached(const PathfinderComponent& p, FixedVector2 position, FixedNum nearEnough) {
    FixedVector2 waypoint = p.Waypoints[size_t(p.Current)].XZ(), beyond = position - waypoint;
    FixedNum distance = beyond.Length();
    if (distance <= nearEnough) return true;
    return p.Current > 0 && distance < LostDistance &&
           Dot(waypoint - p.Waypoints[size_t(p.Current - 1)].XZ(), beyond) >= 0;
}

} // namespace

struct NavEngine::Scratch {
    std::vector<const NavigationMesh*> Meshes;
    std::vector<EntityHandle> Agents, Searches; // of the current step
    FrameCore* Frame = nullptr;
    WorkCost SearchCost;
};

NavEngine::NavEngine(const SimMap* map) : m_scratch(std::make_unique<Scratch>()) {
    if (!map) return;
    for (const MapNavMesh& mesh : map->NavMeshes) m_scratch->Meshes.push_back(map->FindNavMesh(mesh.Name));
}

NavEngine::~NavEngine() = default;

int NavEngine::MeshIndex(const NavigationMesh* mesh) const {
    auto found = std::find(m_scratch->Meshes.begin(), m_scratch->Meshes.end(), mesh);
    return mesh && found != m_scratch->Meshes.end() ? int(found - m_scratch->Meshes.begin()) : -1;
}

void NavEngine::Step(FrameCore& frame) {
    common::ProfilerScope scope("NavEngine Step");
    Scratch& step = *m_scratch;
    step.Frame = &frame;
    step.Agents.clear();
    step.Searches.clear();
    for (auto [entity, p] : frame.All<PathfinderComponent>()) {
        if (!Pathfinder::IsActive(*p) || !frame.Has<Pose3D>(entity) || frame.IsCulled(entity)) continue;
        step.Agents.push_back(entity);
        if (p->State == PathState::Following) {
            int age = frame.Number() - p->SearchTick, repath = SettingsOf(frame, *p).RepathTicks;
            if ((repath > 0 && age >= repath) ||
                (age >= LostInterval && IsLost(*p, frame.Get<Pose3D>(entity).Position.XZ())))
                p->State = PathState::Searching;
        }
        if (p->State == PathState::Searching) step.Searches.push_back(entity);
    }
    // Searches only write their own agent's component, so they can run in parallel.
    auto search = [](void* context, int first, int last) {
        Scratch& s = *static_cast<Scratch*>(context);
        for (int i = first; i < last; ++i) SearchPath(s, s.Searches[size_t(i)]);
    };
    int searches = int(step.Searches.size());
    frame.Context().Slices().ForRanges(searches, searches, step.SearchCost, search, &step);
    for (EntityHandle entity : step.Agents) Follow(frame, entity);
}

void NavEngine::SearchPath(Scratch& step, EntityHandle entity) {
    thread_local std::vector<FixedVector3> corners;
    const FrameCore& frame = *step.Frame;
    PathfinderComponent& p = *frame.TryGet<PathfinderComponent>(entity);
    const NavigationMesh* mesh = size_t(p.Mesh) < step.Meshes.size() ? step.Meshes[size_t(p.Mesh)] : nullptr;
    const FixedVector3 position = frame.TryGet<Pose3D>(entity)->Position;
    corners.clear();
    if (mesh) mesh->FindPath(position, p.Target, p.RegionMask, corners, PathfinderComponent::MaxWaypoints + 1);
    p.SearchTick = frame.Number();
    p.State = corners.empty() ? PathState::Failed : PathState::Following;
    if (corners.empty()) return;
    const NavAgentSettings& agent = SettingsOf(frame, p);
    p.EndFlags = 0;
    if (corners.size() > PathfinderComponent::MaxWaypoints) {
        corners.pop_back();
    } else {
        p.EndFlags = int(WaypointFlags::End);
        if (Distance(corners.back().XZ(), p.Target.XZ()) <= agent.Radius + agent.StoppingDistance)
            p.EndFlags |= int(WaypointFlags::Target);
    }
    p.Waypoints = {};
    std::copy(corners.begin(), corners.end(), p.Waypoints.begin());
    p.Count = int(corners.size());
    // An agent off the mesh first walks to the path's start on it.
    p.Current = Distance(position.XZ(), corners[0].XZ()) > agent.StoppingDistance ? 0 : 1;
}

void NavEngine::Follow(FrameCore& frame, EntityHandle entity) {
    // Signal handlers may change or destroy the agent, so it is looked up again after each.
    auto goesOn = [&](bool reset) -> PathfinderComponent* {
        if (reset) Pathfinder::Stop(frame, entity);
        PathfinderComponent* p = frame.TryGet<PathfinderComponent>(entity);
        return p && p->State == PathState::Following && frame.Has<Pose3D>(entity) ? p : nullptr;
    };
    PathfinderComponent* p = frame.TryGet<PathfinderComponent>(entity);
    bool reset = false;
    if (p && p->State == PathState::Failed) {
        p->State = p->Count > 0 ? PathState::Following : PathState::Idle; // keeps the old path, if there is one
        frame.Raise(&SignalHandlers::SearchFailed, entity, reset);
    }
    while ((p = goesOn(reset))) {
        const FixedVector2 position = frame.Get<Pose3D>(entity).Position.XZ();
        const FixedVector3 waypoint = p->Waypoints[size_t(p->Current)];
        if (!HasReached(*p, position, SettingsOf(frame, *p).StoppingDistance)) {
            frame.Raise(&SignalHandlers::MoveAgent, entity, (waypoint.XZ() - position).Normalized());
            return;
        }
        const int flags = int(Pathfinder::GetWaypointFlags(*p, p->Current));
        if (p->Current + 1 < p->Count)
            ++p->Current;
        else
            // Without EndFlags the path was cut off here, so the next step searches for the rest.
            p->State = p->EndFlags ? PathState::Arrived : PathState::Searching;
        frame.Raise(&SignalHandlers::WaypointReached, entity, waypoint, flags, reset);
    }
}

} // namespace lockstep
