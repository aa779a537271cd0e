#include "sim/tables/npc_spawn_config.h"

#include "sim/model/frame.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::shared_ptr<const NpcSpawnConfig>> s_npcSpawnTable;
PerScene<TableIndex<NpcSpawnData>> s_npcSpawnDataDict;
PerScene<std::unordered_map<int32_t, int32_t>> s_actionWeightDict;

} // namespace

TABLE_ASSET(NpcSpawnConfig)

void NpcSpawnConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<NpcSpawnConfig>(f);
    std::unordered_map<int32_t, int32_t> actions;
    for (const ActionWeight& action : table->ActionWeights)
        if (!actions.emplace(int32_t(action.ActionType), action.WeightValue).second)
            throw common::ArgumentError(LocationOf(*table, &action.ActionType) + ": the action is listed twice");
    s_npcSpawnDataDict = BuildIndex(table, table->NpcSpawDatas, &NpcSpawnData::Id);
    s_actionWeightDict = std::move(actions);
    s_npcSpawnTable = table;
    GWeightInterval = table->WeightInterval;
    GWeightCount = table->WeightCount;
    GMinRange = table->MinRange;
    GMaxRange = table->MaxRange;
    GOverlapDistance = table->OverlapDistance;
}

const NpcSpawnData& NpcSpawnConfig::GetNpcSpawnData(int32_t id) { return s_npcSpawnDataDict->GetOrEmpty(id); }

void NpcSpawnConfig::GetNpcSpawnData(ESpawnType types, std::vector<const NpcSpawnData*>& list) {
    list.clear();
    for (const NpcSpawnData& data : RecordsOf(*s_npcSpawnTable, &NpcSpawnConfig::NpcSpawDatas))
        if (int32_t(types) >> int32_t(data.SpawnType) & 1) list.push_back(&data);
}

int32_t NpcSpawnConfig::GetActionWeight(ActionType type) {
    auto found = s_actionWeightDict->find(int32_t(type));
    return found == s_actionWeightDict->end() ? 0 : found->second;
}

} // namespace sim
