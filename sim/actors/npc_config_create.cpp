#include "sim/actors/npc_spawn_system.h"
#include "sim/model/ai_agent.h"
#include "sim/model/ai_data.h"
#include "sim/model/buff.h"
#include "sim/model/common_container.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/falling.h"
#include "sim/model/filter.h"
#include "sim/model/forbidden.h"
#include "sim/model/frame.h"
#include "sim/model/log_utils.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/obstacle.h"
#include "sim/model/param_container.h"
#include "sim/model/patrol.h"
#include "sim/model/qrandom.h"
#include "sim/model/state_dev.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/way_point_config.h"

// Creates an NPC's components from its table row.
namespace sim {

Npc NpcConfig::CreateNpcData(const NpcData& data, int32_t spawnId, FixedVector3 pos, int32_t live) {
    Npc npc;
    npc.Id = data.Id;
    npc.Level = data.Level;
    npc.LiveFrame = live;
    npc.SpawnId = spawnId;
    npc.IsElite = data.IsElite;
    npc.NpcInfo = {data.BulletSize, data.ReloadTime, pos};
    return npc;
}

NpcElite NpcConfig::CreateNpcElite() { return {}; }

AIAgent NpcConfig::CreateAvatarAI(Frame& f, EntityHandle entity, const NpcData& data) {
    AICoreSystem::EnableAIManage(f, entity, data);
    AIAgent agent;
    agent.AIType = AvatarAIType::GOAP;
    agent.EnableMove = true;
    agent.AIInfo.Response = data.BirthFrame;
    agent.AIEnvInfo.PursuitInfo.Durability = 1000;
    agent.AIEnvInfo.PursuitInfo.Position = FixedVector3::MaxValue();
    return agent;
}

Damageable NpcConfig::CreateDamageable(const NpcData& data) {
    Damageable health;
    health.Health = health.MaxHealth = data.Health;
    health.ReplyHealth = health.MaxReplyHealth = data.ReplyHealth;
    return health;
}

Movable NpcConfig::CreateMovable(const NpcData& data) {
    Movable movable;
    movable.MaxMoveSpeed = movable.CurrMaxMoveSpeed = data.MoveSpeed;
    movable.MaxRotateSpeed = data.RotateSpeed;
    movable.Mass = data.Mass;
    return movable;
}

Obstacle NpcConfig::CreateObstacle(int32_t flag) { return {flag, ObstacleType::Npc}; }
FactorExcludeCollision NpcConfig::CreateFactorExcludeCollision() { return {}; }

Falling NpcConfig::CreateFalling(const NpcData& data) {
    Falling falling;
    falling.FallingId = data.FallingPropId;
    falling.Type = 1;
    return falling;
}

StateDevContainer NpcConfig::CreateStateDevContainer(const NpcData& data) {
    StateDevContainer container;
    container.DefaultGraphId = data.SdGraphId; // started by the state-graph system
    return container;
}

EntityHandle NpcConfig::CreateNpc(Frame& f, int32_t spawnId, int32_t npcId, int32_t live, int32_t flag,
                                  FixedVector3* pos, EntityHandle creator, int32_t wayPathId, int32_t idx) {
    if (npcId < 0) return {};
    const NpcData& data = GetNpcData(npcId);
    if (LogUtils::EnableAIInfo())
        LogUtils::AIInfo(
            common::Format("[{0}]Spawn npc id->{1}, spawnId->{2}, live->{3}, pos->{4}, wayPathId->{5}, idx->{6}!",
                           f.Number(), npcId, spawnId, live, *pos, wayPathId, idx));
    EntityHandle entity = f.Create(data.IsElite ? PrototypeConfig::BossPrototype : PrototypeConfig::NpcPrototype);
    QRandom random = QRandom::Create(f);
    if (wayPathId >= 0 && idx < 0)
        idx = random.Next(0, int32_t(WayPointConfig::GetWayPointPath(wayPathId).WayPoints.size()));
    f.Set(entity, random);
    if (*pos == FixedVector3()) *pos = NpcSpawnConfig::GetSpawnNpcPoint(f, entity, &idx);
    f.Get<Pose3D>(entity).Position = *pos;
    if (auto* body = f.TryGet<PhysicsCollider3D>(entity); body && data.BodyRadius > 0) body->Radius = data.BodyRadius;

    f.Set(entity, CreateNpcData(data, spawnId, *pos, live));
    if (data.IsElite) {
        f.Set(entity, CreateNpcElite());
        NpcSpawnSystem::InsertEliteNpcRecord(f, entity);
    }
    f.Set(entity, CreateAvatarAI(f, entity, data));
    f.Set(entity, CreateDamageable(data));
    f.Set(entity, CreateMovable(data));
    f.Set(entity, CreatePatrol(f, wayPathId, idx));
    f.Set(entity, CreateObstacle(flag > 0 ? flag : SquadFlag));
    f.Set(entity, CreateFactorExcludeCollision());
    f.Set(entity, CreateFalling(data));
    // Add instead of Set, which would overwrite the collections that the prototype brought.
    f.Add<StateDevContainer>(entity)->DefaultGraphId = CreateStateDevContainer(data).DefaultGraphId;
    CreateContainer created;
    created.Initiator = creator;
    created.Tick = f.Number();
    f.Set(entity, created);

    // Add keeps the collections that the prototype brought.
    f.Add<Forbidden>(entity);
    f.Add<BuffContainer>(entity);
    f.Add<FilterContainer>(entity);
    f.Add<CommonContainer>(entity);
    f.Add<NodeContainer>(entity);
    return entity;
}

} // namespace sim
