#include "client/tables/game_mode_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(GameModeAssetConfig)

namespace {

struct Modes {
    RowIndex<int32_t, GameModeData> ById;
    std::vector<GameModeData> Offered, Recruit;
    void Build(GameModeAssetConfig& table) {
        for (const GameModeData& mode : table.modes) {
            ById.Add(mode.id, mode, "GameModeAssetConfig.modes.id");
            if (mode.isLock) continue;
            Offered.push_back(mode);
            if (mode.roomSize >= 2) Recruit.push_back(mode);
        }
    }
};
struct Rules {
    RowIndex<int32_t, ModeRuleAssetData> ById;
    void Build(GameModeAssetConfig& table) {
        ById.Fill(table.rules, &ModeRuleAssetData::id, "GameModeAssetConfig.rules.id");
    }
};
struct Scores {
    RowIndex<int32_t, wire::ModelBattleData> ById;
    void Build(GameModeAssetConfig& table) {
        ById.Fill(table.scoreList, &wire::ModelBattleData::id, "GameModeAssetConfig.scoreList.id");
    }
};
Modes& AllModes() { return IndexOf<Modes, GameModeAssetConfig>(); }

} // namespace

const GameModeData& GameModeAssetConfig::GetModeData(int32_t id) { return AllModes().ById.GetOrEmpty(id); }
const GameModeData& GameModeAssetConfig::GetModeDataByQueueName(std::string_view queueName) {
    return FirstOrEmpty(Models(), queueName, &GameModeData::queueName);
}
const std::vector<GameModeData>& GameModeAssetConfig::Models() { return AllModes().Offered; }
const std::vector<GameModeData>& GameModeAssetConfig::RecruitModels() { return AllModes().Recruit; }
const ModeRuleAssetData& GameModeAssetConfig::GetRuleData(int32_t id) {
    return IndexOf<Rules, GameModeAssetConfig>().ById.GetOrEmpty(id);
}

std::pair<int32_t, int32_t> GameModeAssetConfig::GetScore(int32_t id, int32_t mScore, int32_t kill, int32_t time,
                                                          int32_t rank) {
    return IndexOf<Scores, GameModeAssetConfig>().ById.GetOrEmpty(id).Score(mScore, kill, time, rank);
}

} // namespace client
