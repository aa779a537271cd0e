#include "client/tables/game_mode_asset_config.h"

#include <algorithm>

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
    RowIndex<int32_t, ModelBattleData> ById;
    void Build(GameModeAssetConfig& table) {
        ById.Fill(table.scoreList, &ModelBattleData::id, "GameModeAssetConfig.scoreList.id");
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
    const ModelBattleData& table = IndexOf<Scores, GameModeAssetConfig>().ById.GetOrEmpty(id);
    if (table.IsNull() || table.rankScore.empty()) return {0, 0};
    int32_t score = rank >= 1 && rank <= int32_t(table.rankScore.size()) ? table.rankScore[size_t(rank - 1)] : 0;
    score += int32_t(table.killFactor * float(kill));
    score += int32_t(table.timeFactor * float(time) / 30);
    auto band = std::ranges::find_if(table.masteryList, [score](const auto& each) { return each.maxScore >= score; });
    int32_t change = band == table.masteryList.end() ? 0 : band->value;
    return {score, mScore <= table.minMasteryValue ? std::max(change, 0) : change};
}

} // namespace client
