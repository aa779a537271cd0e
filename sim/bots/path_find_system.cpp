#include "sim/bots/path_find_system.h"

#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/bots/goap_manager.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/log_utils.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/systems.h"

namespace sim::PathFindSystem {
namespace {

// Fraction by which the movement input approaches the new direction per tick.
constexpr FixedNum Smoothing = FixedNum(1) / 3;

void OnSearchFailed(Frame& frame, EntityHandle entity, bool& resetAgent) {
    resetAgent = true;
    if (!frame.Has<GOAPAgent>(entity)) return;
    if (SimLog::IsOn(SimLog::Level::Warn))
        LogUtils::AIWarn(
            common::Format("[Entity_{0}][{1}]PathFindSystem OnNavMeshSearchFailed", entity.Index, frame.Number()));
    AIContext context;
    GOAPManager::StopCurrentGoal(frame, entity, context);
}

void OnWaypointReached(Frame& frame, EntityHandle entity) {
    AIAgent* agent = frame.TryGet<AIAgent>(entity);
    Movable* movable = frame.TryGet<Movable>(entity);
    if (!agent || !movable) return;
    agent->AIInput.MDirection = {};
    if (frame.Has<Npc>(entity)) movable->Move = {};
}

void OnMoveAgent(Frame& frame, EntityHandle entity, FixedVector2 direction) {
    AIAgent* agent = frame.TryGet<AIAgent>(entity);
    if (!agent || !AvatarEx::GetAIMoveEnable(frame, entity) || agent->AIType < AvatarAIType::Managed) return;
    agent->AIInput.MDirection = Lerp(agent->AIInput.MDirection, direction, Smoothing);
    Movable* movable = frame.TryGet<Movable>(entity);
    if (!movable || !frame.Has<Npc>(entity)) return;
    if (NpcThreadUpdateSystem::GetNpcState(frame, entity, false) >= NpcState::Death) return;
    movable->Move = direction;
    if (agent->AIEnvInfo.PursuitInfo.LockAtkDir < 1) AvatarEx::RotateToDir(frame, entity, direction.Normalized(), 3);
}

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("PathFindSystem") {
        Signals.SearchFailed = [](FrameCore& f, EntityHandle e, bool& reset) {
            OnSearchFailed(static_cast<Frame&>(f), e, reset);
        };
        Signals.WaypointReached = [](FrameCore& f, EntityHandle e, FixedVector3, int, bool&) {
            OnWaypointReached(static_cast<Frame&>(f), e);
        };
        Signals.MoveAgent = [](FrameCore& f, EntityHandle e, FixedVector2 direction) {
            OnMoveAgent(static_cast<Frame&>(f), e, direction);
        };
    }
};

} // namespace

void InitPathFindComponent(Frame& frame, EntityHandle entity, int32_t id) {
    if (!frame.Has<Pose3D>(entity)) return;
    if (!frame.Has<PathfinderComponent>(entity))
        frame.Set(entity, Pathfinder::Create(frame, entity,
                                             frame.Assets().Find<NavAgentSettings>(AssetLink{AssetId{uint64_t(id)}})));
    frame.Add<SteeringComponent>(entity);
    frame.Add<AvoidanceComponent>(entity);
}

void RemovePathFindComponent(Frame& frame, EntityHandle entity) {
    frame.Remove<AvoidanceComponent>(entity);
    frame.Remove<SteeringComponent>(entity);
    frame.Remove<PathfinderComponent>(entity);
}

bool MoveToTarget(ThreadFrameView frame, EntityHandle entity, FixedVector3 position) {
    const NavigationMesh* mesh = frame->Map() ? frame->Map()->FindNavMesh(NavMeshName) : nullptr;
    if (!mesh || !frame->Has<PathfinderComponent>(entity)) return false;
    Pathfinder::SetTarget(*frame, entity, position, mesh);
    return true;
}

FixedVector3 GetMoveTarget(ThreadFrameView frame, EntityHandle entity) {
    const PathfinderComponent* path = frame->TryGet<PathfinderComponent>(entity);
    return path ? path->Target : FixedVector3();
}
void StopMove(ThreadFrameView frame, EntityHandle entity) {
    if (frame->Has<PathfinderComponent>(entity)) Pathfinder::Stop(*frame, entity);
}
int32_t GetWaypointCount(ThreadFrameView frame, EntityHandle entity) {
    const PathfinderComponent* path = frame->TryGet<PathfinderComponent>(entity);
    return path ? Pathfinder::WaypointCount(*path) : 0;
}
FixedVector3 GetWaypoint(ThreadFrameView frame, EntityHandle entity, int32_t index) {
    const PathfinderComponent* path = frame->TryGet<PathfinderComponent>(entity);
    return path ? Pathfinder::GetWaypoint(*path, index) : FixedVector3();
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::PathFindSystem
