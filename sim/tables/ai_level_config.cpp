#include "sim/tables/ai_level_config.h"

#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<AILevelData> s_aiLevelDatasDb;
TableStatics s_aiLevelStatics(s_aiLevelDatasDb);

} // namespace

TABLE_ASSET(AILevelConfig)

void AILevelConfig::InitConfig(FrameCore& f) {
    if (s_aiLevelDatasDb) return;
    auto table = FindInvariantTable<AILevelConfig>(f, "AILevelConfig");
    s_aiLevelDatasDb = BuildIndex(table, table->AILevelDatas, &AILevelData::Level);
}

const AILevelData& AILevelConfig::GetAILevelDataById(int32_t level) {
    if (const AILevelData* data = s_aiLevelDatasDb.Find(level)) return *data;
    throw common::Error("AILevelData not found, id: " + std::to_string(level));
}

const AILevelData& AILevelConfig::GetAILevelDataByEntity(ThreadFrameView f, EntityHandle entity) {
    const AIAgent* agent = f->TryGet<AIAgent>(entity);
    return GetAILevelDataById(agent ? agent->AIInfo.Level : 1);
}

FixedNum AILevelConfig::GetAIRandomProb(ThreadFrameView f, EntityHandle entity, RandomProbType type) {
    switch (type) {
    case RandomProbType::Invalid:
        return 1;
    case RandomProbType::CastSpell:
        return GetAICastSpellProb(f, entity);
    case RandomProbType::Tactical:
        return GetAITacticalProb(f, entity);
    case RandomProbType::RunAway:
        return GetAIRunAwayProb(f, entity);
    case RandomProbType::Ambush:
        return GetAIAmbushProb(f, entity);
    }
    throw common::ArgumentOutOfRangeError("type");
}

} // namespace sim
