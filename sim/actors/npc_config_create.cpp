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

// What an NPC is made of, by its record.
namespace sim {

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

    Npc npc;
    npc.Id = data.Id;
    npc.Level = data.Level;
    npc.LiveFrame = live;
    npc.SpawnId = spawnId;
    npc.IsElite = data.IsElite;
    npc.NpcInfo = {data.BulletSize, data.ReloadTime, *pos};
    f.Set(entity, npc);
    if (data.IsElite) {
        f.Set(entity, NpcElite());
        NpcSpawnSystem::InsertEliteNpcRecord(f, entity);
    }

    AICoreSystem::EnableAIManage(f, entity, data);
    AIAgent agent;
    agent.AIType = AvatarAIType::GOAP;
    agent.EnableMove = true;
    agent.AIInfo.Response = data.BirthFrame;
    agent.AIEnvInfo.PursuitInfo.Durability = 1000;
    agent.AIEnvInfo.PursuitInfo.Position = FixedVector3::MaxValue();
    f.Set(entity, agent);

    Damageable health;
    health.Health = health.MaxHealth = data.Health;
    health.ReplyHealth = health.MaxReplyHealth = data.ReplyHealth;
    f.Set(entity, health);
    Movable movable;
    movable.MaxMoveSpeed = movable.CurrMaxMoveSpeed = data.MoveSpeed;
    movable.MaxRotateSpeed = data.RotateSpeed;
    movable.Mass = data.Mass;
    f.Set(entity, movable);
    f.Set(entity, CreatePatrol(f, wayPathId, idx));
    f.Set(entity, Obstacle{flag > 0 ? flag : SquadFlag, ObstacleType::Npc});
    f.Set(entity, FactorExcludeCollision());
    Falling falling;
    falling.FallingId = data.FallingPropId;
    falling.Type = 1;
    f.Set(entity, falling);
    f.Add<StateDevContainer>(entity)->DefaultGraphId = data.SdGraphId; // the state-graph system starts it
    CreateContainer created;
    created.Initiator = creator;
    created.Tick = f.Number();
    f.Set(entity, created);

    // With collections of their own: made empty, never over what a template brought.
    f.Add<Forbidden>(entity);
    f.Add<BuffContainer>(entity);
    f.Add<FilterContainer>(entity);
    f.Add<CommonContainer>(entity);
    f.Add<NodeContainer>(entity);
    return entity;
}

} // namespace sim
