#include <limits>

#include "sim/model/frame.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/model/sort_util.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/way_point_config.h"

// Draws which NPCs spawn, when and where.
namespace sim {
namespace {

int32_t Pick(Frame& f, std::vector<RandomWeight>& weights, bool independent) {
    return RandomWeightUtil::GetRandomWeightValue(f, {}, weights, independent);
}

// Draws the NPCs of one table row and passes each to f. Picking changes the weights, so it works on copies of them.
template <class F>
void ForEachSpawn(Frame& frame, const NpcSpawnData& data, bool drawsTick, F&& f) {
    std::vector<RandomWeight> counts = data.CountWeights, ids = data.IdWeights, paths = data.SpawnWeights;
    int32_t count = Pick(frame, counts, true);
    GNpcSpawn spawn;
    spawn.Flag = data.Flag;
    spawn.Id = data.Id;
    spawn.Live = data.LiveFrame > 0 ? data.LiveFrame : std::numeric_limits<int32_t>::max();
    if (drawsTick) {
        auto [first, last] = std::minmax(data.SpawnBegin, data.SpawnEnd);
        spawn.Spawn = frame.RNGNext(first, last);
    }
    for (int32_t i = 0; i < count; ++i) {
        spawn.NpcId = Pick(frame, ids, true);
        spawn.PathId = Pick(frame, paths, false);
        f(spawn);
    }
    if (drawsTick && data.SpawnType == SpawnType::PlayerAction) {
        FrameList<int32_t> checks = frame.Resolve(frame.Global()->NpcSpawnCheckPoints);
        if (!checks.Contains(spawn.Spawn)) checks.Add(spawn.Spawn);
    }
}

} // namespace

void NpcSpawnConfig::SpawnMapNpc(Frame& f) {
    std::vector<const NpcSpawnData*> list;
    GetNpcSpawnData(ESpawnType::MapCreate, list);
    for (const NpcSpawnData* data : list)
        ForEachSpawn(f, *data, false, [&](const GNpcSpawn& spawn) {
            FixedVector3 position;
            SpawnNpc(f, spawn, &position);
        });
}

void NpcSpawnConfig::InitNpcSpawn(Frame& f) {
    std::vector<const NpcSpawnData*> list;
    GetNpcSpawnData(ESpawnType::GameStart | ESpawnType::PlayerAction, list);
    FrameList<GNpcSpawn> spawns = f.Resolve(f.Global()->NpcSpawnList);
    for (const NpcSpawnData* data : list)
        ForEachSpawn(f, *data, true, [&](const GNpcSpawn& spawn) { spawns.Add(spawn); });
    SortUtil::Sort(spawns, SortNpcSpawn);
    SortUtil::Sort(f.Resolve(f.Global()->NpcSpawnCheckPoints),
                   [](const int32_t& a, const int32_t& b) { return a - b; });
}

int32_t NpcSpawnConfig::SortNpcSpawn(const GNpcSpawn& a, const GNpcSpawn& b) {
    if (a.Spawn != b.Spawn) return a.Spawn - b.Spawn;
    FixedNum difference = a.Position.SqrLength() - b.Position.SqrLength();
    return (difference == 0 ? a.Position.X - b.Position.X : difference).ToInt();
}

EntityHandle NpcSpawnConfig::SpawnNpc(Frame& f, const GNpcSpawn& spawn, FixedVector3* position) {
    if (*position == FixedVector3()) *position = spawn.Position;
    int32_t index = -1;
    if (spawn.PathId >= 0) {
        index = 0;
        if (*position == FixedVector3()) {
            const WayPointPath& path = WayPointConfig::GetWayPointPath(spawn.PathId);
            index = f.RNGNext(0, int32_t(path.WayPoints.size()));
            *position = WayPointConfig::GetWayPointPosition(path.GetWayPointId(index));
        }
    }
    return NpcConfig::CreateNpc(f, spawn.Id, spawn.NpcId, spawn.Live, spawn.Flag, position, spawn.Creator,
                                std::max(spawn.PathId, -1), index);
}

FixedVector3 NpcSpawnConfig::GetSpawnNpcPoint(Frame& f, EntityHandle npc, int32_t* index) {
    EntityHandle circleEntity = f.Global()->PoisonCircleEntity;
    const PoisonCircle& circle = f.Get<PoisonCircle>(circleEntity);
    FixedVector3 center = f.Get<Pose3D>(circleEntity).Position;
    FixedNum radius = circle.CurrRadius;
    if (circle.InShrink) {
        const PoisonCircleData* stage = PoisonCircleConfig::GetPoisonCircleDataByIndex(circle.CurrIndex);
        center = circle.EndPosition;
        radius = stage ? stage->MinRadius : FixedNum();
    }
    const std::vector<AirdropPoint>& all = AirdropConfig::AllPoints();
    if (all.empty()) throw common::InvalidOperationError("A scene without air-drop points has no place for an NPC");
    std::vector<AirdropPoint> candidates;
    AirdropConfig::GetAirDropPointsInCircleArea(center, radius, candidates);

    QRandom* random = nullptr;
    QRandom::Check(f, npc, random);
    auto draw = [&](size_t count) { return size_t(random ? random->Next(0, int32_t(count)) : 0); };
    FrameList<int32_t> used = f.Resolve(f.Global()->NpcSpawnLookupList);
    AirdropPoint chosen;
    for (int tries = used.Count() + 1; tries > 0 && !candidates.empty(); --tries) {
        size_t drawn = draw(candidates.size());
        if (!used.Contains(candidates[drawn].Id)) {
            chosen = candidates[drawn];
            break;
        }
        candidates.erase(candidates.begin() + std::ptrdiff_t(drawn));
    }
    if (chosen.Id == 0 && chosen.Point == FixedVector3()) chosen = all[draw(all.size())];
    if (*index < 0)
        *index =
            int32_t(std::find_if(all.begin(), all.end(), [&](const AirdropPoint& p) { return p.Id == chosen.Id; }) -
                    all.begin());
    if (!used.Contains(chosen.Id)) used.Add(chosen.Id);
    return chosen.Point;
}

} // namespace sim
