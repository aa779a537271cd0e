#include "client/tables/skin_asset_config.h"

#include "client/tables/table_load.h"
#include "sim/model/avatar.h"

namespace client {
CLIENT_TABLE(SkinAssetConfig)

namespace {

struct Skins {
    RowIndex<int32_t, AssetSkinData> ById;
    std::unordered_map<int32_t, std::vector<const AssetSkinData*>> OfHero;
    void Build(SkinAssetConfig& table) {
        for (const AssetSkinData& skin : table.skins) {
            ById.Add(skin.id, skin, "SkinAssetConfig.skins.id");
            OfHero[skin.heroId].push_back(&skin);
        }
    }
};
const Skins& AllSkins() { return IndexOf<Skins, SkinAssetConfig>(); }

struct SkinsByItem { // for several skins, the first one
    RowIndex<int32_t, AssetSkinData> ByItem;
    void Build(SkinAssetConfig& table) {
        for (const AssetSkinData& skin : table.skins)
            if (skin.itemId != 0 && !ByItem.Contains(skin.itemId)) ByItem.Add(skin.itemId, skin, "");
    }
};
struct SkinTypes {
    std::vector<AssetSkinTypeData> List;
    RowIndex<int32_t, AssetSkinTypeData> ByLevel;
    void Build(SkinAssetConfig& table) {
        List.push_back({0, -1, table.skinAllKey});
        List.insert(List.end(), table.skinTypeList.begin(), table.skinTypeList.end());
        ByLevel.Fill(table.skinTypeList, &AssetSkinTypeData::level, "SkinAssetConfig.skinTypeList.level");
    }
};

} // namespace

const AssetSkinData& SkinAssetConfig::GetSkinData(int32_t skinId) { return AllSkins().ById.Get(skinId); }
const AssetSkinData& SkinAssetConfig::GetSkinDataByItemId(int32_t itemId) {
    return IndexOf<SkinsByItem, SkinAssetConfig>().ByItem.GetOrEmpty(itemId);
}
const AssetSkinData& SkinAssetConfig::GetAssetSkinData(int32_t id) const {
    return FirstOrEmpty(skins, id, &AssetSkinData::id);
}
std::vector<AssetSkinData> SkinAssetConfig::GetAssetSkinDataList(int32_t heroId) const {
    std::vector<AssetSkinData> list;
    for (const AssetSkinData& skin : skins)
        if (skin.heroId == heroId) list.push_back(skin);
    return list;
}
const std::vector<const AssetSkinData*>* SkinAssetConfig::GetHeroSkinList(int32_t heroId) {
    const auto& heroes = AllSkins().OfHero;
    auto found = heroes.find(heroId);
    return found == heroes.end() ? nullptr : &found->second;
}
std::optional<std::vector<int32_t>> SkinAssetConfig::GetHeroSkinIds(int32_t heroId) {
    const auto* list = GetHeroSkinList(heroId);
    if (!list) return {};
    std::vector<int32_t> ids;
    for (const AssetSkinData* skin : *list) ids.push_back(skin->id);
    return ids;
}
const engine::Sprite* SkinAssetConfig::GetSkinSprite(int32_t id) const {
    return LoadNamed(GetAssetSkinData(id).spriteReference);
}
int32_t SkinAssetConfig::SkinOf(const sim::Avatar& avatar) {
    return avatar.SkinId != 0 ? avatar.SkinId : avatar.AvatarId * 100 + 1;
}
engine::Object* SkinAssetConfig::GetSkinModel(int32_t id, engine::Object* modelContent) const {
    return InstantiateNamed(GetAssetSkinData(id).modelReference, modelContent);
}
common::Task<engine::Object*> SkinAssetConfig::GetBattleSkinModel(int32_t id, engine::Object* modelContent) {
    co_return co_await InstantiateLater(GetSkinData(id).battleReference, modelContent);
}

const std::string& SkinAssetConfig::AllSkinKey() { return Instance().skinAllKey; }
const AssetSkinTypeData& SkinAssetConfig::GetSkinTypeData(int32_t level) {
    return IndexOf<SkinTypes, SkinAssetConfig>().ByLevel.GetOrEmpty(level);
}
const std::vector<AssetSkinTypeData>& SkinAssetConfig::AllSkinTypeList() {
    return IndexOf<SkinTypes, SkinAssetConfig>().List;
}

} // namespace client
