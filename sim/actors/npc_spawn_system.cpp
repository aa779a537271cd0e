#include "sim/actors/npc_spawn_system.h"

#include "common/format.h"
#include "sim/actors/transfer_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/log_utils.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/qrandom.h"
#include "sim/model/systems.h"
#include "sim/tables/npc_spawn_config.h"

namespace sim::NpcSpawnSystem {
namespace {

template <class... Values>
void Log(std::string_view text, const Values&... values) {
    if (LogUtils::EnableAIInfo()) LogUtils::AIInfo(common::Format(text, values...));
}

template <class T>
void Reallocate(Frame& frame, FrameListRef<T>& list) {
    frame.Free(list);
    frame.Allocate(list);
}

SpawnType TypeOf(const GNpcSpawn& spawn) {
    return spawn.Id < 0 ? SpawnType::GameStart : NpcSpawnConfig::GetNpcSpawnData(spawn.Id).SpawnType;
}

// Whether an NPC spawns near this player: no other chosen player is close, and a draw against the activity weight
// succeeds.
bool CheckConditionSpawn(Frame& frame, EntityHandle entity, std::vector<FixedVector3>& taken) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!pose || !avatar) return false;
    const FixedNum apart = NpcSpawnConfig::GOverlapDistance * NpcSpawnConfig::GOverlapDistance;
    for (FixedVector3 other : taken)
        if ((other - pose->Position).SqrLength() < apart) return false;
    QRandom* random = nullptr;
    if (avatar->SpawnNpcWeight <= 0 || !QRandom::Check(frame, entity, random)) return false;
    const bool isChosen = avatar->SpawnNpcWeight >= random->Next(0, NpcSpawnConfig::GWeightCount * 1000);
    Log("[NpcSpawn]CheckConditionSpawn: Entity: {0}, Weight: {1}, Spawn: {2}", entity, avatar->SpawnNpcWeight,
        isChosen);
    if (isChosen) taken.push_back(pose->Position);
    return isChosen;
}

void SpawnAtPlayers(Frame& frame, const std::vector<GNpcSpawn>& spawns) {
    PooledList<EntityHandle> players;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
        if (fsm && !fsm->InBattle && fsm->State != CombatState::Fall && fsm->State != CombatState::Death &&
            PoisonCircleEx::GetPoisonCircleDistance(frame, entity) >= 0)
            players.push_back(entity);
    }
    PooledList<FixedVector3> taken;
    size_t next = 0;
    for (EntityHandle player : players) {
        if (next == spawns.size()) break;
        if (!CheckConditionSpawn(frame, player, taken)) continue;
        FixedVector3 position = AvatarEx::GetEntityRandomPos(frame, player, player, NpcSpawnConfig::GMinRange,
                                                             NpcSpawnConfig::GMaxRange, false, false);
        NpcSpawnConfig::SpawnNpc(frame, spawns[next++], &position);
    }
}

void SpawnDue(Frame& frame) {
    const int32_t elapsed = frame.Number() - frame.Global()->GameStartTick;
    auto checkPoints = frame.Resolve(frame.Global()->NpcSpawnCheckPoints);
    if (!checkPoints.Empty() && elapsed >= checkPoints[0]) checkPoints.RemoveAt(0);

    auto planned = frame.Resolve(frame.Global()->NpcSpawnList);
    if (planned.Empty() || elapsed < planned[0].Spawn) return;
    // Remove due spawns from the list first: one that throws would otherwise be tried again in every tick.
    PooledList<GNpcSpawn> due, atPlayers;
    for (int i = 0; i < planned.Count();) {
        if (planned[i].Spawn > elapsed) {
            ++i;
            continue;
        }
        due.push_back(planned[i]);
        planned.RemoveAt(i);
    }
    for (const GNpcSpawn& spawn : due) {
        const SpawnType type = TypeOf(spawn);
        Log("[{0}]Spawn npc type->{1}", frame.Number(), type);
        FixedVector3 position;
        if (type == SpawnType::PlayerAction)
            atPlayers.push_back(spawn);
        else
            NpcSpawnConfig::SpawnNpc(frame, spawn, &position);
    }
    if (!atPlayers.empty()) SpawnAtPlayers(frame, atPlayers);
}

// Passes the game events that bots have set on their blackboards to their state graphs.
void ForwardGameEvents(Frame& frame) {
    for (auto [entity, blackboard] : frame.All<AIBlackboardComponent>()) {
        if (blackboard->GameEventKey < 1) continue;
        const int32_t key = std::exchange(blackboard->GameEventKey, 0);
        SdGameEvent::ExecuteEvent(frame, entity, SdGraphConfig::GetVarKey(key), false);
    }
}

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("NpcSpawnSystem") {}

    void Update(Frame& frame) override {
        try {
            SpawnDue(frame);
        } catch (const std::exception& error) {
            LogFailure(frame, {}, error);
        }
        ForwardGameEvents(frame);
    }
};

} // namespace

void InitNpcFrameData(Frame& frame) {
    _globals_& g = *frame.Global();
    Reallocate(frame, g.NpcSpawnList);
    Reallocate(frame, g.NpcSpawnLookupList);
    Reallocate(frame, g.NpcEliteList);
    Reallocate(frame, g.NpcSpawnCheckPoints);
}

void InsertEliteNpcRecord(Frame& frame, EntityHandle entity) {
    auto elite = frame.Resolve(frame.Global()->NpcEliteList);
    if (!elite.Contains(entity)) elite.Add(entity);
}
void RemoveEliteNpcRecord(Frame& frame, EntityHandle entity) {
    frame.Resolve(frame.Global()->NpcEliteList).Remove(entity);
}

void RemoveAllNpc(Frame& frame) {
    for (auto [entity, npc] : frame.All<Npc>()) frame.Destroy(entity);
}

FixedNum CalcSpawnCondWeight(ThreadFrameView frame, EntityHandle entity) {
    int32_t weight = 0;
    auto add = [&](bool applies, ActionType type) {
        if (applies) weight += NpcSpawnConfig::GetActionWeight(type);
    };
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    const Movable* movable = frame->TryGet<Movable>(entity);
    const AvatarInteraction* interaction = frame->TryGet<AvatarInteraction>(entity);
    add(fsm, ActionType(fsm ? int32_t(fsm->State) : 0)); // ActionType begins with the values of CombatState
    add(fsm && fsm->InBattle, ActionType::Battle);
    add(movable && movable->MoveSpeed.Raw <= 65, ActionType::Idle);
    add(TransferUtils::InTransfer(frame, entity), ActionType::Transfer);
    add(interaction && interaction->GrasslandId > 0, ActionType::Grass);
    add(PoisonCircleEx::GetPoisonCircleDistance(frame, entity) < 0, ActionType::Poison);
    return weight;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::NpcSpawnSystem
