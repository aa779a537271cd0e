#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/actors/npc_thread_update_system.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/missile.h"
#include "sim/model/npc.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/obstacle.h"
#include "sim/model/qrandom.h"
#include "sim/model/sort_util.h"
#include "sim/model/turret.h"
#include "sim/nodes/random.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/generate_entity_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/way_point_config.h"

// Graph nodes that create entities from templates, create NPCs, remove entities, and change their team or initiator.
namespace sim::nodes {
namespace {

// Creates an entity near its initiator. By default it has the initiator's team, position and direction.
struct SdCreatedNear : SdAction {
    std::string ProtoTypeKey; // key of the entity template
    SdIn<SdPortInt> Flag;     // team flag
    SdIn<SdPortV2> Position;
    SdIn<SdPortV2> Direction;
    SdIn<SdPortEntity> Initiator;
    SD_FIELDS(SdAction, ProtoTypeKey, Flag, Position, Direction, Initiator)

    struct Place {
        EntityHandle Initiator;
        int32_t Flag;
        FixedVector3 Position;
        FixedVector2 Direction;
    };
    Place Where(const SdContext& context) const {
        Frame& frame = context.F;
        EntityHandle by = Initiator.Or(context.Entity);
        return {by, Flag ? Flag.Value() : SquadUtils::Flag(frame, by),
                Position ? FromXZ(Position.Value()) : frame.Get<Pose3D>(by).Position,
                Direction ? Direction.Value() : TransformUtils::Forward(frame, by)};
    }
};

struct SdCreateEntity : SdCreatedNear {
    int32_t GraphId = 0;   // state graph that runs on the new entity
    int32_t DelayTick = 0; // ticks; the entity is created in the next tick at the earliest
    SD_NODE(SdCreateEntity, SdCreatedNear, GraphId, DelayTick)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateEntity Execute");
        Place place = Where(context);
        GenerateEntityUtils::DelayCreateEntity(context.F, place.Initiator, std::max(1, DelayTick), place.Position,
                                               place.Direction, place.Flag, ProtoTypeKey, GraphId);
    }
};

struct SdCreateDamageable : SdCreatedNear {
    SdIn<SdPortInt> Heath, ReplyHeath, ReplyHeathSingleVal, Armor;
    SdOut<SdPortEntity> Target; // the created entity
    SD_NODE(SdCreateDamageable, SdCreatedNear, Heath, ReplyHeath, ReplyHeathSingleVal, Armor, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateDamageable Execute");
        Frame& frame = context.F;
        Place place = Where(context);
        EntityHandle entity = frame.Create(PrototypeConfig::GetPrototype(ProtoTypeKey));
        if (Damageable* health = frame.TryGet<Damageable>(entity)) {
            health->Health = health->MaxHealth = Heath.Or(100);
            health->ReplyHealth = health->MaxReplyHealth = ReplyHeath.Value();
            health->ReplyHealthSingleVal = ReplyHeathSingleVal.Value();
            health->Armor = health->MaxArmor = Armor.Value();
        }
        frame.Set(entity, CreateContainer{frame.Number(), place.Initiator});
        if (Obstacle* obstacle = frame.TryGet<Obstacle>(entity)) {
            obstacle->type = ObstacleType::Damageable;
            obstacle->Val = place.Flag;
        }
        TransformUtils::SetPosition(frame, entity, place.Position);
        TransformUtils::Rotation(frame, entity, place.Direction);
        Target = entity;
    }
};

struct SdRemoveEntity : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveEntity, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveEntity Execute");
        CommonUtils::Remove(context.F, Target.OrIfNone(context.Entity), {});
    }
};

// Changes the team of an entity other than a character; characters change teams with their squad.
struct SdChangeFlag : SdAction {
    int32_t Flag = 0; // negative: the team of Source
    SdIn<SdPortInt> InputFlag;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortEntity> Source;
    SD_NODE(SdChangeFlag, SdAction, Flag, InputFlag, Target, Source)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.OrIfNone(context.Entity);
        Obstacle* obstacle = context.F.TryGet<Obstacle>(target);
        if (!obstacle || context.F.Has<Avatar>(target)) return;
        int32_t flag = InputFlag.Or(Flag);
        obstacle->Val = flag < 0 ? SquadUtils::Flag(context.F, Source.OrIfNone(context.Entity)) : flag;
    }
};

// Makes Source the initiator of the target.
struct SdChangeInitiator : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortEntity> Source;
    SD_NODE(SdChangeInitiator, SdAction, Target, Source)

    void Do(const SdContext& context) override {
        Frame& frame = context.F;
        EntityHandle target = Target.OrIfNone(context.Entity), source = Source.OrIfNone(context.Entity);
        if (target == source || !frame.Exists(target) || !frame.Exists(source)) return;
        if (Bullet* bullet = frame.TryGet<Bullet>(target))
            bullet->Initiator = source;
        else if (Turret* turret = frame.TryGet<Turret>(target))
            turret->Initiator = source;
        else if (Missile* missile = frame.TryGet<Missile>(target))
            missile->Initiator = source;
        else if (CreateContainer* created = frame.TryGet<CreateContainer>(target))
            created->Initiator = source;
        if (Obstacle* obstacle = frame.TryGet<Obstacle>(target)) obstacle->Val = SquadUtils::Flag(frame, source);
    }
};

// Schedules the creation of an NPC, at a position or on a patrol path.
struct SdCreateNpc : SdAction {
    SdIn<SdPortInt> CreateNpcSpawnId, CreateNpcId, CreateNpcFlag;
    SdIn<SdPortV3> CreatePos;
    SdOut<SdPortEntity> Entity; // always null: the NPC is created later
    int32_t NpcSpawnId = -1;
    int32_t NpcId = -1;
    int32_t NpcLiveFrame = 0;
    int32_t NpcFlag = 0;
    int32_t WayPathId = -1;
    int32_t WayPointIdx = -1; // outside the path: a random way point
    int32_t DelayFrame = 0;
    SD_NODE(SdCreateNpc, SdAction, CreateNpcSpawnId, CreateNpcId, CreateNpcFlag, CreatePos, Entity, NpcSpawnId, NpcId,
            NpcLiveFrame, NpcFlag, WayPathId, WayPointIdx, DelayFrame)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateNpc Execute");
        Entity = EntityHandle();
        int32_t npcId = CreateNpcId.Or(NpcId);
        FixedVector3 position = WayPathId >= 1 ? PointOnPath(context) : CreatePos.Value();
        if (npcId <= 0 || position == FixedVector3()) return;

        const _globals_& globals = *context.F.Global();
        GNpcSpawn spawn;
        spawn.Flag = CreateNpcFlag.Or(NpcFlag);
        spawn.Id = CreateNpcSpawnId.Or(NpcSpawnId);
        spawn.Live = NpcLiveFrame;
        spawn.NpcId = npcId;
        spawn.PathId = WayPathId;
        spawn.Spawn = DelayFrame + context.F.Number() - globals.GameStartTick;
        spawn.Creator = context.Entity;
        spawn.Position = position;
        FrameList<GNpcSpawn> list = context.F.Resolve(globals.NpcSpawnList);
        list.Add(spawn);
        SortUtil::Sort(list, NpcSpawnConfig::SortNpcSpawn);
    }
    FixedVector3 PointOnPath(const SdContext& context) const {
        const WayPointPath& path = WayPointConfig::GetWayPointPath(WayPathId);
        int32_t count = int32_t(path.WayPoints.size()), index = WayPointIdx;
        if (index < 0 || index >= count) index = RandomOf(context).Next(0, count);
        return WayPointConfig::GetWayPointPosition(path.GetWayPointId(index));
    }
};

// Creates an NPC with unlimited lifetime immediately, for tests.
struct SdCreateNpcTest : SdAction {
    bool isElite = false;
    SD_NODE(SdCreateNpcTest, SdAction, isElite)

    void Do(const SdContext& context) override {
        FixedVector3 position = context.F.Get<Pose3D>(context.Entity).Position;
        NpcConfig::CreateNpc(context.F, -1, isElite ? 8 : 4, INT32_MAX, 0, &position, {}, -1, -1);
    }
};

// Selects a target for an elite NPC's next spell, and a position near it. Prefers characters that no running spell is
// aimed at.
struct SdRandomPosByAvatar : SdAction {
    FixedNum SearchRange = 20;
    FixedNum CenterInterval = 2; // maximum distance from the target
    SdIn<SdPortV3> SearchPosition;
    SdOut<SdPortEntity> Entity;
    SdOut<SdPortV3> TargetPosition;
    SD_NODE(SdRandomPosByAvatar, SdAction, SearchRange, CenterInterval, SearchPosition, Entity, TargetPosition)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRandomPosByAvatar Execute");
        EntityHandle chosen;
        FixedVector3 point;
        if (const NpcElite* elite = context.F.TryGet<NpcElite>(context.Entity))
            point = Choose(context, elite->SpellInfo, chosen);
        Entity = chosen;
        TargetPosition = point;
    }
    FixedVector3 Choose(const SdContext& context, const SpellInfo& spells, EntityHandle& chosen) const {
        Frame& frame = context.F;
        FixedVector3 centre = SearchPosition ? SearchPosition.Value() : frame.Get<Pose3D>(context.Entity).Position;
        PooledList<EntityHandle> targeted, others;
        FixedVector3 targetedSum;
        for (int32_t i = 0; i < spells.Count; ++i) {
            const SpellParam& spell = spells.SpellObjs[size_t(i)].Param;
            if (spell.Target) targeted.push_back(spell.Target);
            targetedSum += spell.TargetPos;
        }
        for (auto [entity, avatar] : frame.All<Avatar>()) {
            const Pose3D* pose = frame.TryGet<Pose3D>(entity);
            if (pose && (pose->Position - centre).SqrLength() <= SearchRange * SearchRange &&
                std::find(targeted.begin(), targeted.end(), entity) == targeted.end())
                others.push_back(entity);
        }

        QRandom& random = RandomOf(context);
        const PooledList<EntityHandle>& from = others.empty() ? targeted : others;
        if (!from.empty()) chosen = from[size_t(random.Next(0, int32_t(from.size())))];
        const Pose3D* pose = frame.TryGet<Pose3D>(chosen);
        if (!pose) chosen = {}; // the target of a running spell may no longer exist

        FixedVector3 point = pose ? pose->Position : centre;
        if (pose && targetedSum != FixedVector3()) {
            FixedVector3 away = centre - point - targetedSum * random.Next(FixedNum(), SearchRange);
            point += away.Normalized() * random.Next(FixedNum(), SearchRange / 2);
        }
        const NavigationMesh* mesh = frame.Map() ? frame.Map()->FindNavMesh("NavMesh") : nullptr;
        FixedVector3 found = point;
        if (mesh)
            mesh->FindRandomPoint(point, pose ? CenterInterval : SearchRange, random.Random(),
                                  frame.Get<PathfinderComponent>(context.Entity).RegionMask, &found);
        return found;
    }
};

// Starts a spell of an elite NPC.
struct SdCreateSpellObj : SdAction {
    SdIn<SdPortEntity> Source; // the NPC; default: the entity
    SdIn<SdPortV3> CreatePos;  // zero: the position of the NPC
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV3> TargetPos;
    int32_t SpellId = -1;
    SD_NODE(SdCreateSpellObj, SdAction, Source, CreatePos, Target, TargetPos, SpellId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateSpellObj Execute");
        EntityHandle source = Source.OrIfNone(context.Entity);
        const Npc* npc = context.F.TryGet<Npc>(source);
        if (!npc || SpellId < 0) return;
        SpellParam param;
        param.EffectTimes = NpcConfig::GetSpellConfig(npc->Id, SpellId).EffectTimes;
        param.Target = Target.Value();
        param.Position = CreatePos.Value();
        if (param.Position == FixedVector3()) param.Position = TransformUtils::Position(context.F, source);
        param.TargetPos = TargetPos.Value();
        NpcThreadUpdateSystem::CreateSpellObj(context.F, source, npc->Id, SpellId, param);
    }
};

} // namespace
} // namespace sim::nodes
