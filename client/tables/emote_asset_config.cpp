#include "client/tables/emote_asset_config.h"

#include <algorithm>

#include "client/framework/game_data.h"
#include "client/tables/table_load.h"
#include "engine/app/settings.h"
#include "sim/tables/arguments.h"

namespace client {
CLIENT_TABLE(EmoteAssetConfig)

namespace {

constexpr size_t WheelSize = 6;

struct AllEmotes {
    RowIndex<int32_t, EmoteAssetData> ById, ByItem;
    std::vector<int32_t> Ids, Defaults;
    void Build(EmoteAssetConfig& table) {
        for (const EmoteAssetData& emote : table.emotes) {
            ById.Add(emote.id, emote, "EmoteAssetConfig.emotes.id");
            if (emote.isDefault) Defaults.push_back(emote.id);
            ByItem.Add(emote.itemId, emote, "EmoteAssetConfig.emotes.itemId");
            Ids.push_back(emote.id);
        }
        if (Defaults.size() < WheelSize) throw common::DataError("default emote count less than 6");
    }
};
const AllEmotes& All() { return IndexOf<AllEmotes, EmoteAssetConfig>(); }

std::string SettingOfUser() { return common::Format("{0}_{1}", EmoteAssetConfig::EmoteCacheKey, GameData::UserId()); }

// Replaces emotes removed by a content update with unused default ones.
void ReplaceUnknown(std::vector<int32_t>& wheel) {
    for (int32_t& id : wheel) {
        if (All().ById.Find(id)) continue;
        const auto free = std::ranges::find_if(
            All().Defaults, [&](int32_t other) { return std::ranges::find(wheel, other) == wheel.end(); });
        id = free == All().Defaults.end() ? All().Defaults.front() : *free;
    }
}

std::vector<int32_t> ParseWheel(const std::string& text) { // empty if invalid
    std::vector<int32_t> ids;
    try {
        if (!text.empty()) ids = sim::CombatUtils::ParseIntArguments(text);
    } catch (const common::Error&) { // invalid settings are ignored
    }
    if (ids.size() != WheelSize) ids.clear();
    return ids;
}

} // namespace

const std::vector<EmoteAssetData>& EmoteAssetConfig::Emotes() {
    All();
    return Instance().emotes;
}
const std::vector<int32_t>& EmoteAssetConfig::AllEmoteIds() { return All().Ids; }
const std::vector<int32_t>& EmoteAssetConfig::DefaultEmoteIds() { return All().Defaults; }
int32_t EmoteAssetConfig::GetId(int32_t itemId) { return All().ByItem.GetOrEmpty(itemId).id; }
bool EmoteAssetConfig::HasEmote(int32_t id) { return All().ById.Find(id) != nullptr; }
const EmoteAssetData& EmoteAssetConfig::GetEmote(int32_t id) { return All().ById.Get(id); }

std::vector<int32_t> EmoteAssetConfig::GetEmotes(int32_t) {
    const std::vector<int32_t>& defaults = All().Defaults;
    std::vector<int32_t> ids = ParseWheel(engine::Settings::GetText(SettingOfUser()));
    if (ids.empty()) ids.assign(defaults.begin(), defaults.begin() + std::min(WheelSize, defaults.size()));
    ReplaceUnknown(ids);
    return ids;
}
bool EmoteAssetConfig::SetEmotes(const std::string& value, int32_t) {
    All();
    if (ParseWheel(value).empty()) return false;
    engine::Settings::SetText(SettingOfUser(), value);
    return true;
}

} // namespace client
