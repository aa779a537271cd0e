#include "lockstep/nav/navigation.h"
#include "sim/actors/forbidden_system.h"
#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/path_find_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/avatar.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/patrol.h"
#include "sim/model/qrandom.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"

// AI actions for movement: going to a position, patrolling, standing still.
namespace sim {
namespace {

struct MoveToPosition : BotAction<Condition, GOAPAgent, AIAgent> {
    AIValueParam<FixedVector3> Position;
    AI_ACTION(MoveToPosition, Position)

    void Act(const Bot& bot, GOAPAgent&, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        FixedVector3 position = bot(Position);
        if (position == FixedVector3::MaxValue() ||
            AvatarEx::CheckArrivedPosition(bot.View, bot.Self, position, AICoreSystem::ArrivedThreshold, IsShowLog()))
            return;
        agent.EnableMove = true;
        if (IsShowLog())
            AICoreSystem::LogAI(common::Format("[Entity_{0}]GOAP:Move To Target->{1}", bot.Self.Index, position));
        PathFindSystem::MoveToTarget(bot.View, bot.Self, position);
    }
};

// Finds the path to the position without moving.
struct SimluateMoveToPosition : BotAction<Condition, AIAgent> {
    AIValueParam<FixedVector3> Position;
    AI_ACTION(SimluateMoveToPosition, Position)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        FixedVector3 position = bot(Position);
        if (AvatarEx::CheckArrivedPosition(bot.View, bot.Self, position, AICoreSystem::ArrivedThreshold, IsShowLog()))
            return;
        agent.EnableMove = false;
        PathFindSystem::MoveToTarget(bot.View, bot.Self, position);
    }
};

// Moves to a distance at which the weapon reaches the target.
struct NearToTarget : BotAction<AIAction, QRandom, PathfinderComponent, Pose3D> {
    AIValueParam<EntityHandle> Target;
    FixedNum Ratio = FixedNum(3) / 4; // fraction of the weapon's range
    FixedNum Range = 1;               // radius in which the position is drawn
    AIBlackboardValueKey TargetPositionKey;
    AI_ACTION(NearToTarget, Target, Ratio, Range, TargetPositionKey)

    void Act(const Bot& bot, QRandom& random, PathfinderComponent& pathfinder, Pose3D& pose) const override {
        const NavigationMesh* mesh;
        {
            ProfilerScope scope("NearToTarget Update GetNavMesh");
            mesh = bot.NavMesh();
        }
        if (!mesh) return;
        ProfilerScope scope("NearToTarget Update RandomPoint");
        const Pose3D* target = bot.View->TryGet<Pose3D>(bot(Target));
        if (!target) return;
        FixedNum range = WeaponConfig::GetRange(bot.View, bot.Self);
        FixedVector3 offset = pose.Position - target->Position;
        if (offset.Length() < range * Ratio) return;
        FixedVector3 centre = target->Position + offset.Normalized() * range * Ratio, place;
        if (!mesh->FindRandomPoint(centre, Range, random.RNG, pathfinder.RegionMask, &place)) return;
        bot.Blackboard->Set(bot.View, TargetPositionKey, place);
        PathFindSystem::MoveToTarget(bot.View, bot.Self, place);
    }
};

// Patrols along a path of waypoints, or between random places. Patrol.Count is the tick at which the next leg starts.
struct PathPatrol : BotAction<AILogAction, Pose3D, Movable, Patrol> {
    AIValueParam<FixedNum> Range = FixedNum(5); // radius for random places
    AIValueParam<int32_t> IdleFrame = 100;      // ticks to wait at a random place; below 1: random
    bool EnableRotate = true;
    AI_ACTION(PathPatrol, Range, IdleFrame, EnableRotate)

    void Act(const Bot& bot, Pose3D& pose, Movable& movable, Patrol& patrol) const override {
        const Npc* npc = bot.TryGet<Npc>();
        FixedNum speed = npc ? NpcConfig::GetPatrolSpeed(npc->Id) : movable.MaxMoveSpeed;
        movable.MaxMoveSpeed = movable.CurrMaxMoveSpeed = speed;
        if (patrol.Id < 0)
            Wander(bot, npc ? npc->NpcInfo.CreatePos : pose.Position, patrol);
        else
            FollowPath(bot, pose, movable, patrol, speed);
    }

  private:
    void Wander(const Bot& bot, FixedVector3 centre, Patrol& patrol) const {
        auto* pathfinder = bot.TryGet<PathfinderComponent>();
        if (!pathfinder) return;
        QRandom* random = nullptr;
        QRandom::Check(bot.View, bot.Self, random);
        const NavigationMesh* mesh = bot.NavMesh();
        if (!random) return;
        if (mesh && patrol.Count > 0 && bot.Tick() >= patrol.Count) {
            FixedNum radius = bot(Range);
            if (radius.Raw <= 6553) radius = 5;
            FixedVector3 place;
            if (mesh->FindRandomPoint(centre, radius, random->RNG, pathfinder->RegionMask, &place))
                Pathfinder::SetTarget(*bot.View, bot.Self, place, mesh);
            patrol.Count = 0;
        } else if (patrol.Count == 0 && (!Pathfinder::IsActive(*pathfinder) ||
                                         AvatarEx::CheckArrivedPosition(bot.View, bot.Self, pathfinder->Target,
                                                                        AICoreSystem::ArrivedThreshold, false))) {
            int32_t wait = bot(IdleFrame);
            if (wait < 1) wait = random->Next(60, 150);
            patrol.Count = bot.Tick() + wait;
        }
    }

    void FollowPath(const Bot& bot, const Pose3D& pose, Movable& movable, Patrol& patrol, FixedNum speed) const {
        const WayPointPath& path = WayPointConfig::GetWayPointPath(patrol.Id);
        auto count = int32_t(path.WayPoints.size());
        if (count == 0) return;
        if (path.PathType == PathType::Commute) {
            if (patrol.Index == count - 1)
                patrol.Step = -1;
            else if (patrol.Index == 0)
                patrol.Step = 1;
        }
        FixedVector3 goal = WayPointConfig::GetWayPointPosition(path.GetWayPointId(patrol.Index));
        if (bot.Tick() >= patrol.Count) {
            patrol.Index = (patrol.Index + patrol.Step) % count;
            FixedVector3 next = WayPointConfig::GetWayPointPosition(path.GetWayPointId(patrol.Index));
            int32_t ticks = ((next - goal).Length() / speed * bot.View->UpdateRate()).ToInt();
            patrol.Count = bot.Tick() + ticks + path.IdleFrame;
            goal = next;
        } else if (bot.Tick() >= patrol.Count - path.IdleFrame ||
                   AvatarEx::CheckArrivedPosition(bot.View, bot.Self, goal, AICoreSystem::ArrivedThreshold, false)) {
            movable.Move = {};
            return;
        }
        bool isBanned = ForbiddenSystem::CheckForbiddenAction(bot.View, bot.Self, ForbiddenType::Rotate);
        if (!isBanned && !EnableRotate)
            ForbiddenSystem::AddForbiddenAction(bot.View, bot.Self, ForbiddenType::Rotate);
        else if (isBanned && EnableRotate)
            ForbiddenSystem::RemoveForbiddenAction(bot.View, bot.Self, ForbiddenType::Rotate);
        movable.Move = movable.Forward = (goal.XZ() - pose.Position.XZ()).Normalized();
        if (IsShowLog())
            AICoreSystem::LogAI(common::Format("[Entity_{0}]GOAP: Path Patrol Id->{1} Index->{2} Count->{3}",
                                               bot.Self.Index, patrol.Id, patrol.Index, count));
    }
};

struct IdleAction : BotAction<Condition, AIAgent> {
    AI_ACTION(IdleAction)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        PathFindSystem::StopMove(bot.View, bot.Self);
        agent.AIInput.MDirection = agent.AIInput.ADirection = {};
        agent.AIInput.Type = InputType::Invalid;
        if (!bot.TryGet<Npc>()) return;
        if (auto* movable = bot.TryGet<Movable>()) movable->Move = {};
        if (auto* avatar = bot.TryGet<Avatar>()) avatar->Act = {};
    }
};

} // namespace
} // namespace sim
