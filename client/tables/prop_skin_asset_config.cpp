#include "client/tables/prop_skin_asset_config.h"

#include <algorithm>

#include "client/tables/table_load.h"
#include "sim/tables/arguments.h"

namespace client {
CLIENT_TABLE(PropSkinAssetConfig)

namespace {

struct PropSkins {
    RowIndex<int32_t, PropSkinAssetData> ById, ByItem;
    std::vector<int32_t> Defaults;
    void Build(PropSkinAssetConfig& table) {
        for (const PropSkinAssetData& skin : table.propSkins) {
            ById.Add(skin.id, skin, "PropSkinAssetConfig.propSkins.id");
            if (skin.itemId == 0)
                Defaults.push_back(skin.id);
            else
                ByItem.Add(skin.itemId, skin, "PropSkinAssetConfig.propSkins.itemId");
        }
    }
};
const PropSkins& AllPropSkins() { return IndexOf<PropSkins, PropSkinAssetConfig>(); }

struct Boxes {
    RowIndex<int32_t, PropBoxSkinAssetData> ById;
    void Build(PropSkinAssetConfig& table) {
        ById.Fill(table.propBoxSkins, &PropBoxSkinAssetData::id, "PropSkinAssetConfig.propBoxSkins.id");
    }
};
struct Catalogue {
    RowIndex<int32_t, PropSkinData> ByProp;
    std::vector<const PropSkinData*> List;
    std::vector<std::string> Types;
    std::unordered_map<std::string, std::vector<const PropSkinData*>> OfType;
    std::unordered_map<int32_t, int32_t> PropOfSkin; // for several props, the first one
    void Build(PropSkinAssetConfig& table) {
        Types = {table.skinAllKey};
        OfType[table.skinAllKey];
        for (const PropSkinData& prop : table.skins) {
            ByProp.Add(prop.id, prop, "PropSkinAssetConfig.skins.id");
            List.push_back(&prop);
            if (std::ranges::count(Types, prop.typeKey) == 0) Types.push_back(prop.typeKey);
            OfType[prop.typeKey].push_back(&prop);
            if (prop.typeKey != table.skinAllKey) OfType[table.skinAllKey].push_back(&prop);
            for (int32_t skin : prop.skinIds) PropOfSkin.emplace(skin, prop.id);
        }
    }
};
const Catalogue& Props() { return IndexOf<Catalogue, PropSkinAssetConfig>(); }

} // namespace

const PropSkinAssetData& PropSkinAssetConfig::GetPropSkinAssetData(int32_t id) {
    return AllPropSkins().ById.GetOrEmpty(id);
}
int32_t PropSkinAssetConfig::GetSkinId(int32_t itemId) { return AllPropSkins().ByItem.GetOrEmpty(itemId).id; }
const std::vector<int32_t>& PropSkinAssetConfig::DefaultSkinIds() { return AllPropSkins().Defaults; }
const PropBoxSkinAssetData& PropSkinAssetConfig::GetPropBoxSkinAssetData(int32_t id) {
    return IndexOf<Boxes, PropSkinAssetConfig>().ById.Get(id);
}
engine::Object* PropSkinAssetConfig::GetPropBoxModel(int32_t id, engine::Object* modelContent) {
    return GetModel(GetPropBoxSkinAssetData(id).model, modelContent, false);
}

engine::Object* PropSkinAssetConfig::GetModel(const ModelAsset& assetRef, engine::Object* modelContent,
                                              bool worldPositionStays) {
    return InstantiateNamed(assetRef, modelContent, worldPositionStays);
}
const engine::Object* PropSkinAssetConfig::GetModel(const ModelAsset& assetRef) { return LoadNamed(assetRef); }
const engine::Material* PropSkinAssetConfig::GetMaterial(const MaterialAsset& assetRef) { return LoadNamed(assetRef); }
engine::Object* PropSkinAssetConfig::GetLight(int32_t level, engine::Object* modelContent) {
    const PropSkinAssetConfig& table = Instance();
    const ModelAsset* lights[] = {&table.light1, &table.light2, &table.light3, &table.light4};
    return GetModel(level >= 1 && level <= 4 ? *lights[level - 1] : table.light5, modelContent, false);
}

const std::vector<std::string>& PropSkinAssetConfig::TypeList() { return Props().Types; }
const std::vector<const PropSkinData*>& PropSkinAssetConfig::SkinList() { return Props().List; }
const std::vector<const PropSkinData*>* PropSkinAssetConfig::GetSkinList(const std::string& type) {
    auto found = Props().OfType.find(type);
    return found == Props().OfType.end() ? nullptr : &found->second;
}
const PropSkinData& PropSkinAssetConfig::GetPropSkinData(int32_t id) { return Props().ByProp.GetOrEmpty(id); }
const PropSkinTypeData& PropSkinAssetConfig::GetTypeData(const std::string& key) {
    const PropSkinTypeData& type = FirstOrEmpty(Instance().skinTypeList, key, &PropSkinTypeData::typeKey);
    if (&type == &EmptyRow<PropSkinTypeData>()) throw common::KeyNotFoundError();
    return type;
}
int32_t PropSkinAssetConfig::GetPropBySkinId(int32_t skinId) {
    auto found = Props().PropOfSkin.find(skinId);
    return found == Props().PropOfSkin.end() ? 0 : found->second;
}
std::string PropSkinAssetConfig::AssemblyPropSkins(std::string_view propSkins) {
    std::vector<int32_t> pairs;
    for (int32_t skin : sim::CombatUtils::ParseIntArguments(propSkins))
        if (int32_t prop = GetPropBySkinId(skin)) pairs.insert(pairs.end(), {prop, skin});
    return sim::CombatUtils::IntArgumentsToString(pairs);
}

} // namespace client
