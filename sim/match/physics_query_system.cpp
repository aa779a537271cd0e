#include "sim/match/physics_query_system.h"

#include "lockstep/assets/map.h"
#include "lockstep/physics/physics.h"
#include "sim/combat/combat_utils.h"
#include "sim/commands/overlap.h"
#include "sim/commands/raycast.h"
#include "sim/match/env_info_system.h"
#include "sim/match/env_query_system.h"
#include "sim/model/env_info.h"
#include "sim/model/frame_pools.h"
#include "sim/model/movable.h"
#include "sim/model/physics_query.h"
#include "sim/model/systems.h"

namespace sim::PhysicsQuerySystem {

void UpdateEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId, const EnvPropQueryInfo& info) {
    if (const PhysicsQuery* physics = frame->TryGet<PhysicsQuery>(entity))
        frame->Resolve(physics->EnvPropQueryDict).Set(queryId, info);
}
void RemoveEnvPropQueryInfo(ThreadFrameView frame, EntityHandle entity, int32_t queryId) {
    if (const PhysicsQuery* physics = frame->TryGet<PhysicsQuery>(entity))
        frame->Resolve(physics->EnvPropQueryDict).Remove(queryId);
}

FixedVector3 PolarToCartesian3D(FixedNum radius, FixedNum angleDegrees) {
    FixedNum angle = angleDegrees * FixedMath::DegToRad();
    return {radius * FixedMath::Cos(angle), 0, radius * FixedMath::Sin(angle)};
}

namespace {

constexpr QueryHitOptions Solid = QueryHitOptions::Statics | QueryHitOptions::Kinematics;
constexpr FixedNum EyeHeight = 1; // height of all lines of sight above the ground

struct Perceiver {
    EntityHandle Entity;
    Pose3D* Pose;
    PhysicsQuery* Query;
};

// Physics queries submitted in this tick for one entity. Several environment queries can need the same line or sphere:
// each is submitted once and its result shared.
class SharedQueries {
  public:
    explicit SharedQueries(Frame& frame) : m_frame(frame) {}

    int LineOfSight(FixedVector2 from, FixedVector2 to) {
        for (const Line& line : m_lines)
            if (line.To == to && line.From == from) return line.Inst;
        int inst = m_frame.Context().Physics().AddLineQuery(m_frame, FromXZ(from, EyeHeight), FromXZ(to, EyeHeight),
                                                            false, -1, QueryHitOptions::Statics);
        m_lines.push_back({from, to, inst});
        return inst;
    }
    int Around(const EnvEntityQuery& query, const Pose3D& pose) {
        FixedVector3 centre = pose.TransformPoint({query.Horizontal, query.Vertical, query.Forward});
        for (const Sphere& sphere : m_spheres)
            if (sphere.Centre == centre && sphere.Radius == query.Radius) return sphere.Inst;
        int inst = m_frame.Context().Physics().AddOverlapQuery(m_frame, Shape3D::Sphere(query.Radius), centre,
                                                               pose.Rotation, -1, QueryHitOptions::Kinematics);
        m_spheres.push_back({centre, query.Radius, inst});
        return inst;
    }

  private:
    struct Line {
        FixedVector2 From, To;
        int Inst;
    };
    struct Sphere {
        FixedVector3 Centre;
        FixedNum Radius;
        int Inst;
    };
    Frame& m_frame;
    PooledList<Line> m_lines;
    PooledList<Sphere> m_spheres;
};

void InjectingEnvEntityQueryInfo(Frame& frame, const Perceiver& p, SharedQueries& asked) {
    ProfilerScope scope("PhysicsQuerySystem.InjectingEnvEntityQueryInfo");
    const EnvInfo* info = frame.TryGet<EnvInfo>(p.Entity);
    if (!info) return;
    auto queries = frame.Resolve(p.Query->EnvEntityQueryDict);
    auto records = frame.Resolve(info->EnvEntityInfoDict);
    for (auto [id, query] : queries) {
        EnvEntityInfo* record = records.TryGet(id);
        if (!record) record = &records.Add(id, {});
        bool isFresh = frame.Number() < record->Valid;
        record->Inst = -1;
        if (isFresh) continue;
        record->Entity = query.Target;
        record->Raycast = query.Raycast;
        if (const Pose3D* pose = frame.TryGet<Pose3D>(query.Target)) {
            record->Inst = asked.Around(query, *pose);
            record->Valid = frame.Number() + EnvInfoSystem::EnvValidFrame;
        }
    }
    queries.Clear();

    for (auto [id, record] : records) {
        const Pose3D* pose = record.Raycast ? frame.TryGet<Pose3D>(record.Entity) : nullptr;
        // The entity list will be replaced by this tick's overlap query, so its entities need no line-of-sight tests.
        if (!pose || record.Inst >= 0) continue;
        auto look = [&, from = pose->Position.XZ()](auto& entities, int count) {
            for (int i = 0; i < count; ++i) {
                const Pose3D* seen = frame.TryGet<Pose3D>(entities[size_t(i)].Entity);
                entities[size_t(i)].Inst = seen ? asked.LineOfSight(from, seen->Position.XZ()) : -1;
            }
        };
        look(record.Players, record.PlayerCount);
        look(record.Npcs, record.NpcCount);
        look(record.Damageables, record.DamageableCount);
    }
}

void InjectingEnvPropQueryInfo(Frame& frame, const Perceiver& p, SharedQueries& asked) {
    ProfilerScope scope("PhysicsQuerySystem.InjectingEnvPropQueryInfo");
    for (auto [id, info] : frame.Resolve(p.Query->EnvPropQueryDict))
        for (size_t i = 0; i < info.PropPoints.size(); ++i)
            info.PropInsts[i] = info.PropPoints[i] == FixedVector2::Zero()
                                    ? -1
                                    : asked.LineOfSight(p.Pose->Position.XZ(), info.PropPoints[i]);
}

void InjectingFovObstacleInfo(Frame& frame, const Perceiver& p) {
    ProfilerScope scope("PhysicsQuerySystem.InjectingFovObstacleInfo");
    const EnvInfo* info = frame.TryGet<EnvInfo>(p.Entity);
    if (!info) return;
    for (auto [id, record] : frame.Resolve(info->FovObstacleInfoDict)) {
        if (record.Inst >= 0 || record.Valid >= frame.Number()) continue;
        record.Inst = frame.Context().Physics().AddOverlapQuery(
            frame, Shape3D::Sphere(EnvQuerySystem::GetEnvQueryRange(id)), p.Pose->Position, p.Pose->Rotation,
            frame.Map() ? frame.Map()->LayerMask("Fov") : 0, QueryHitOptions::Statics);
        record.Valid = frame.Number() + EnvInfoSystem::EnvValidFrame;
    }
}

// Existing sensors beyond those in the command are kept.
void UpdateRaycastQueryInfo(Frame& frame, const Perceiver& p, const CommandRaycast& command) {
    auto sensors = frame.Resolve(p.Query->RaycastSensorQueryList);
    for (int i = 0; i < int(command.RaycastInputList.size()); ++i) {
        const RaycastInput& input = command.RaycastInputList[size_t(i)];
        if (i == sensors.Count())
            sensors.Add({RayAnglesPool.GetListPtr(frame), RayInstsPool.GetListPtr(frame), {}, {}, {}});
        RaycastQueryInfo& sensor = sensors[i];
        sensor.RayForward = input.RayForward;
        sensor.RayHeight = input.RayHeight;
        sensor.RayLength = input.RayLength;
        auto angles = frame.Resolve(sensor.RayAngles);
        angles.Clear();
        for (FixedNum angle : input.RayAngles) angles.Add(angle);
    }
}
void UpdateOverlapQueryInfo(Frame& frame, const Perceiver& p, const CommandOverlap& command) {
    auto sensors = frame.Resolve(p.Query->OverlapSensorQueryList);
    int count = int(command.OverlapInputList.size());
    for (int i = 0; i < count; ++i) {
        const OverlapInput& input = command.OverlapInputList[size_t(i)];
        if (i == sensors.Count()) sensors.Add({});
        sensors[i] = {input.Type, sensors[i].Inst, input.Forward, input.Height, input.Radius, input.Range};
    }
    while (sensors.Count() > count) sensors.RemoveAt(sensors.Count() - 1);
}

void InjectingRaycastQueryInfo(Frame& frame, const Perceiver& p) {
    ProfilerScope scope("PhysicsQuerySystem.InjectingRaycastQueryInfo");
    const Movable* movable = frame.TryGet<Movable>(p.Entity);
    bool isMoving = movable && movable->MoveDirection != FixedVector3::Zero();
    auto toWorld = [&](FixedVector3 local) {
        return isMoving ? CombatUtils::TransformPointWithDir(p.Pose->Position, local, movable->MoveDirection)
                        : p.Pose->TransformPoint(local);
    };
    for (const RaycastQueryInfo& sensor : frame.Resolve(p.Query->RaycastSensorQueryList)) {
        auto insts = frame.Resolve(sensor.RayInsts);
        insts.Clear();
        FixedVector3 start{0, sensor.RayHeight, sensor.RayForward};
        for (FixedNum angle : frame.Resolve(sensor.RayAngles))
            insts.Add(frame.Context().Physics().AddLineQuery(
                frame, toWorld(start), toWorld(start + PolarToCartesian3D(sensor.RayLength, angle)), false, -1, Solid));
    }
}
void InjectingOverlapQueryInfo(Frame& frame, const Perceiver& p) {
    ProfilerScope scope("PhysicsQuerySystem.InjectingOverlapQueryInfo");
    for (OverlapQueryInfo& sensor : frame.Resolve(p.Query->OverlapSensorQueryList)) {
        Shape3D shape = sensor.Type == OverlapType::Box ? Shape3D::Box({sensor.Radius, sensor.Range, sensor.Radius})
                                                        : Shape3D::Sphere(sensor.Radius);
        sensor.Inst = frame.Context().Physics().AddOverlapQuery(
            frame, shape, p.Pose->TransformPoint({0, sensor.Height, sensor.Forward}), p.Pose->Rotation, -1, Solid);
    }
}

class System : public MainThreadFilterSystem<Perceiver> {
  public:
    System() : MainThreadFilterSystem<Perceiver>("PhysicsQuerySystem") {
        HandleAdded<PhysicsQuery>([](Frame& frame, EntityHandle, PhysicsQuery& query) {
            frame.Allocate(query.EnvEntityQueryDict);
            frame.Allocate(query.EnvPropQueryDict);
            frame.Allocate(query.RaycastSensorQueryList);
            frame.Allocate(query.OverlapSensorQueryList);
        });
        HandleRemoved<PhysicsQuery>([](Frame& frame, EntityHandle, PhysicsQuery& query) {
            for (RaycastQueryInfo& sensor : frame.Resolve(query.RaycastSensorQueryList)) {
                RayInstsPool.RecycleItem(sensor.RayInsts, frame);
                RayAnglesPool.RecycleItem(sensor.RayAngles, frame);
            }
            frame.Free(query.EnvEntityQueryDict);
            frame.Free(query.EnvPropQueryDict);
            frame.Free(query.RaycastSensorQueryList);
            frame.Free(query.OverlapSensorQueryList);
        });
    }

    void Update(Frame& frame, Perceiver& p) override {
        {
            ProfilerScope scope("PhysicsQuerySystem CommandRaycast Check");
            if (const auto* command = CommandRaycast::Check(frame, p.Entity))
                UpdateRaycastQueryInfo(frame, p, *command);
        }
        {
            ProfilerScope scope("PhysicsQuerySystem CommandOverlap Check");
            if (const auto* command = CommandOverlap::Check(frame, p.Entity))
                UpdateOverlapQueryInfo(frame, p, *command);
        }
        SharedQueries asked(frame);
        InjectingEnvEntityQueryInfo(frame, p, asked);
        InjectingEnvPropQueryInfo(frame, p, asked);
        InjectingFovObstacleInfo(frame, p);
        InjectingRaycastQueryInfo(frame, p);
        InjectingOverlapQueryInfo(frame, p);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::PhysicsQuerySystem
