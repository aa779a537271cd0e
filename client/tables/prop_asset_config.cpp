#include "client/tables/prop_asset_config.h"

#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(PropAssetConfig)

namespace {

struct Props {
    RowIndex<int32_t, AssetPropData> ById;
    void Build(PropAssetConfig& table) { ById.Fill(table.props, &AssetPropData::id, "PropAssetConfig.props.id"); }
};
struct Bottles {
    RowIndex<int32_t, AssetBloodBottleVolumeData> ByLevel;
    void Build(PropAssetConfig& table) {
        ByLevel.Fill(table.bloodBottleVolumes, &AssetBloodBottleVolumeData::id,
                     "PropAssetConfig.bloodBottleVolumes.id");
    }
};
struct Others {
    RowIndex<std::string, AssetPropOtherData> ByKey;
    void Build(PropAssetConfig& table) {
        ByKey.Fill(table.otherList, &AssetPropOtherData::key, "PropAssetConfig.otherList.key");
    }
};
struct Bullets {
    RowIndex<int32_t, AssetBulletData> ById;
    void Build(PropAssetConfig& table) { ById.Fill(table.bullets, &AssetBulletData::id, "PropAssetConfig.bullets.id"); }
};
struct Guises {
    RowIndex<std::string, AssetGuiseData> ByKey;
    void Build(PropAssetConfig& table) { ByKey.Fill(table.guises, &AssetGuiseData::key, "PropAssetConfig.guises.key"); }
};

} // namespace

const AssetPropData& PropAssetConfig::GetAssetPropData(int32_t id) {
    return IndexOf<Props, PropAssetConfig>().ById.Get(id);
}
const engine::Sprite* PropAssetConfig::GetPropSprite(int32_t id) { return LoadNamed(GetAssetPropData(id).sprite); }
const AssetBloodBottleVolumeData& PropAssetConfig::GetAssetBloodBottleVolumeData(int32_t level) {
    return IndexOf<Bottles, PropAssetConfig>().ByLevel.Get(level);
}
const AssetPropOtherData& PropAssetConfig::GetAssetPropOtherData(const std::string& key) const {
    return IndexOf<Others, PropAssetConfig>().ByKey.Get(key);
}
const AssetBulletData& PropAssetConfig::GetAssetBulletData(int32_t id) const {
    return IndexOf<Bullets, PropAssetConfig>().ById.Get(id);
}
const AssetGuiseData& PropAssetConfig::GetGuiseData(const std::string& key) {
    return IndexOf<Guises, PropAssetConfig>().ByKey.Get(key);
}

int32_t PropAssetConfig::GetBottleVolumeLevel(int32_t val) {
    const std::vector<int32_t>& volumes = Instance().bottleVolumes;
    for (size_t i = 0; i < volumes.size(); ++i)
        if (volumes[i] >= val) return int32_t(i) + 1;
    return int32_t(volumes.size());
}

engine::Object* PropAssetConfig::GetGuiseModel(const std::string& key, engine::Object* transform) {
    const AssetGuiseData& guise = GetGuiseData(key);
    if (guise.type == 0) return GetModel(guise.model, transform, false);
    const ModelAsset& look = guise.type == 1 ? PropSkinAssetConfig::GetPropSkinAssetData(guise.skinId).sceneModel
                                             : GetAssetBloodBottleVolumeData(guise.level).model;
    engine::Object& node = engine::NewObject("GuiseNode");
    node.SetParent(transform, engine::Keep::World);
    engine::Object* model = GetModel(look, &node, false);
    if (!model) { // the light alone must not be shown
        node.Destroy();
        return nullptr;
    }
    if (guise.type == 1 && ShowSkinLevel) ShowSkinLevel(*model, guise.level);
    model->Position = glm::vec3(0);
    model->Rotation = glm::quat(1, 0, 0, 0);
    model->Scale = glm::vec3(1);
    PropSkinAssetConfig::GetLight(guise.level, &node);
    return &node;
}
engine::Object* PropAssetConfig::GetModel(const ModelAsset& assetRef, engine::Object* modelContent,
                                          bool worldPositionStays) {
    return InstantiateNamed(assetRef, modelContent, worldPositionStays);
}

} // namespace client
