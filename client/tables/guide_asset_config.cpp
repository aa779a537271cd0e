#include "client/tables/guide_asset_config.h"

#include <algorithm>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/tables/table_load.h"
#include "common/lifetimes.h"
#include "sim/tables/arguments.h"

namespace client {
CLIENT_TABLE(GuideAssetConfig)

namespace {

auto& s_completeIds = common::PerPlayer<std::vector<int32_t>>(); // sorted; stored by the scripts
auto& s_isSkip = common::PerPlayer<bool>();

struct Steps {
    RowIndex<int32_t, GuideData> ById;
    RowIndex<std::string, GuideData> ByKey;
    void Build(GuideAssetConfig& table) {
        int32_t id = 100;
        for (GuideData& step : table.guideList) {
            step.KeyId = id++;
            ById.Add(step.KeyId, step, "GuideAssetConfig.guideList");
            ByKey.Add(step.key, step, "GuideAssetConfig.guideList.key");
        }
    }
};
const Steps& AllSteps() { return IndexOf<Steps, GuideAssetConfig>(); }
const std::vector<GuideData>& List() {
    AllSteps(); // assigns the ids
    return GuideAssetConfig::Instance().guideList;
}
bool IsOff() { return !GuideAssetConfig::Instance().openGuide || s_isSkip; }

const GuideData& Next() { // the step after the last completed one, if the player has enough stars for it
    for (const GuideData& step : List())
        if (step.KeyId > s_completeIds.back() && step.openStars <= GameData::TotalStars) return step;
    return EmptyRow<GuideData>();
}
int Place(std::string_view key) { // -1: no such step
    auto found = std::ranges::find(List(), key, &GuideData::key);
    return found == List().end() ? -1 : int(found - List().begin());
}

} // namespace

const GuideData& GuideAssetConfig::GetData(const std::string& key) {
    return AllSteps().ByKey.GetOrEmpty(key.empty() ? Type() : key);
}
std::string GuideAssetConfig::Type() {
    if (IsOff()) return "";
    return s_completeIds.empty() ? List().at(0).key : AllSteps().ById.GetOrEmpty(s_completeIds.back()).key;
}
std::string GuideAssetConfig::NextType() {
    if (IsOff()) return "";
    return s_completeIds.empty() ? List().at(0).key : Next().key;
}
std::string GuideAssetConfig::CurrType() { return IsCompleted("") ? NextType() : Type(); }
bool GuideAssetConfig::IsEnd() { return IsOff() || (!s_completeIds.empty() && Next().IsNull()); }
bool GuideAssetConfig::IsCompleted(const std::string& key) {
    return IsOff() || std::ranges::count(s_completeIds, GetData(key).KeyId) > 0;
}
bool GuideAssetConfig::IsBefore(std::string_view key, bool onlyBefore) {
    if (IsOff()) return false;
    const int place = Place(key), current = Place(Type());
    return onlyBefore ? current < place : place >= current;
}

void GuideAssetConfig::SetIndex(int32_t id, bool isTold) {
    if (std::ranges::count(s_completeIds, id) > 0) return;
    s_completeIds.insert(std::ranges::upper_bound(s_completeIds, id), id);
    if (!isTold) return;
    GameEvent::DispatchEvent("GuideIndexChange");
    StepDone.Raise();
}
void GuideAssetConfig::SetCompleteIds(std::string_view ids, bool skip) {
    s_completeIds = sim::CombatUtils::ParseIntArguments(ids);
    std::ranges::sort(s_completeIds);
    s_isSkip = skip;
}

} // namespace client
