#include "client/tables/game_mode_asset_config.h"

#include <algorithm>
#include <map>
#include <optional>

#include "client/tables/table_file.h"
#include "sim/tables/arguments.h"

namespace client {
namespace {

std::optional<GameModeAssetConfig> g_instance;
struct Index {
    std::map<int32_t, GameModeData> Modes;
    std::vector<GameModeData> Offered, Recruit;
    std::map<int32_t, ModeRuleAssetData> Rules;
    std::map<int32_t, ModelBattleData> Scores;
};
std::optional<Index> g_index;

template <class Record>
void Add(std::map<int32_t, Record>& records, const Record& record) {
    if (!records.emplace(record.id, record).second)
        throw common::ArgumentError("An item with the same key has already been added. Key: " +
                                    std::to_string(record.id));
}
template <class Record>
Record FindOr(const std::map<int32_t, Record>& records, int32_t id) {
    auto found = records.find(id);
    return found == records.end() ? Record() : found->second;
}

const Index& Records() {
    if (g_index) return *g_index;
    const GameModeAssetConfig& table = GameModeAssetConfig::Instance();
    g_index.emplace();
    for (GameModeData mode : table.modes) {
        mode.MasteryConfigList = sim::CombatUtils::ParseIntArguments(mode.masteryConfigs);
        Add(g_index->Modes, mode);
        if (mode.isLock) continue;
        g_index->Offered.push_back(mode);
        if (mode.roomSize >= 2) g_index->Recruit.push_back(mode);
    }
    for (const ModeRuleAssetData& rule : table.rules) Add(g_index->Rules, rule);
    for (ModelBattleData score : table.scoreList) {
        score.RankScores = sim::CombatUtils::ParseIntArguments(score.rankScore);
        Add(g_index->Scores, score);
    }
    return *g_index;
}

} // namespace

GameModeAssetConfig& GameModeAssetConfig::Instance() {
    if (!g_instance) g_instance = ReadTable<GameModeAssetConfig>("GameModeAssetConfig");
    return *g_instance;
}
void GameModeAssetConfig::SetInstance(GameModeAssetConfig table) {
    g_instance = std::move(table);
    g_index.reset();
}

GameModeData GameModeAssetConfig::GetModeData(int32_t id) { return FindOr(Records().Modes, id); }
GameModeData GameModeAssetConfig::GetModeDataByQueueName(std::string_view queueName) {
    auto found = std::ranges::find(Models(), queueName, &GameModeData::queueName);
    return found == Models().end() ? GameModeData() : *found;
}
const std::vector<GameModeData>& GameModeAssetConfig::Models() { return Records().Offered; }
const std::vector<GameModeData>& GameModeAssetConfig::RecruitModels() { return Records().Recruit; }
ModeRuleAssetData GameModeAssetConfig::GetRuleData(int32_t id) { return FindOr(Records().Rules, id); }

std::pair<int32_t, int32_t> GameModeAssetConfig::GetScore(int32_t id, int32_t mScore, int32_t kill, int32_t time,
                                                          int32_t rank) {
    ModelBattleData table = FindOr(Records().Scores, id);
    if (table.IsNull() || table.RankScores.empty()) return {0, 0};
    int32_t score = rank >= 1 && rank <= int32_t(table.RankScores.size()) ? table.RankScores[size_t(rank - 1)] : 0;
    score += int32_t(table.killFactor * float(kill));
    score += int32_t(table.timeFactor * float(time) / 30);
    auto band = std::ranges::find_if(table.masteryList, [score](const auto& each) { return each.maxScore >= score; });
    int32_t change = band == table.masteryList.end() ? 0 : band->value;
    return {score, mScore <= table.minMasteryValue ? std::max(change, 0) : change};
}

} // namespace client
