#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetPropData {
    std::string desc;
    int32_t id = 0; // same id as in the simulation
    std::string nameKey;
    SpriteAsset sprite, knapsackSprite;
    SpriteAsset equipmentIconSprite; // for buttons and weapon slots
    SpriteAsset equipmentSprite, pickSmallSprite;
    std::string detailKey, describeKey;
    bool triggerShot = false;
    int32_t quality = 0;
    bool showPick = false; // shows a message when it is picked up
    RECORD(AssetPropData, 0, desc, id, nameKey, sprite, knapsackSprite, equipmentIconSprite, equipmentSprite,
           pickSmallSprite, detailKey, describeKey, triggerShot, quality, showPick)
};
struct AssetBloodBottleVolumeData {
    std::string desc;
    int32_t id = 0; // level of the bottle's volume
    std::string nameKey;
    ModelAsset model;
    SpriteAsset sprite, silhouette, pickSprite;
    std::string detailKey, describeKey;
    int32_t quality = 0;
    RECORD(AssetBloodBottleVolumeData, 0, desc, id, nameKey, model, sprite, silhouette, pickSprite, detailKey,
           describeKey, quality)
};
struct AssetPropOtherData {
    std::string key;
    SpriteAsset sprite;
    RECORD(AssetPropOtherData, 0, key, sprite)
};
struct AssetBulletData {
    std::string desc;
    int32_t id = 0;
    std::string name;
    ModelAsset bulletEffect, hitEffect;
    ModelAsset outEffect;         // shown where a bullet ends without a hit
    std::vector<int32_t> aimInfo; // pairs: aim time in ticks, id of the bullet to show from then on
    RECORD(AssetBulletData, 0, desc, id, name, bulletEffect, hitEffect, outEffect, aimInfo)
};
struct AssetGuiseData { // a disguise of players
    std::string key, name;
    int32_t id = 0;
    std::string nameKey;
    int32_t type = 0; // 0: model, 1: skin of a prop, otherwise a bottle
    ModelAsset model;
    int32_t skinId = 0;
    int32_t level = 0;
    RECORD(AssetGuiseData, 0, key, name, id, nameKey, type, model, skinId, level)
};

// The client's data of weapons, potions and other props, and of bullets and disguises.
class PropAssetConfig : public ClientTable<PropAssetConfig> {
  public:
    ModelAsset pickProgress;
    std::vector<AssetPropData> props;
    std::vector<AssetBloodBottleVolumeData> bloodBottleVolumes;
    std::vector<AssetPropOtherData> otherList;
    std::vector<AssetBulletData> bullets;
    std::vector<int32_t> bottleVolumes; // upper limit of each level
    std::vector<AssetGuiseData> guises;
    RECORD(PropAssetConfig, 0, pickProgress, props, bloodBottleVolumes, otherList, bullets, bottleVolumes, guises)
    static constexpr const char* Path = "Assets/Packages/Configs/Props/PropAssetConfig.asset";

    // These throw if the key is unknown.
    static const AssetPropData& GetAssetPropData(int32_t id);
    static const engine::Sprite* GetPropSprite(int32_t id);
    static const AssetBloodBottleVolumeData& GetAssetBloodBottleVolumeData(int32_t level);
    const AssetPropOtherData& GetAssetPropOtherData(const std::string& key) const; // key such as "knapsack_empty"
    const AssetBulletData& GetAssetBulletData(int32_t id) const;
    static const AssetGuiseData& GetGuiseData(const std::string& key);

    static int32_t GetBottleVolumeLevel(int32_t val); // for a bottle that heals this amount
    // Applies a skin level to a model. Set by the component for weapon skins.
    static inline std::function<void(engine::Object& model, int32_t level)> ShowSkinLevel;
    static engine::Object* GetGuiseModel(const std::string& key, engine::Object* transform);
    static engine::Object* GetModel(const ModelAsset& assetRef, engine::Object* modelContent, bool worldPositionStays);
};

} // namespace client
