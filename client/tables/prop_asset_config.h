#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetPropData {
    std::string desc;
    int32_t id = 0; // as in the simulation
    std::string nameKey;
    SpriteAsset sprite, knapsackSprite;
    SpriteAsset equipmentIconSprite; // on buttons and weapon slots
    SpriteAsset equipmentSprite, pickSmallSprite;
    std::string detailKey, describeKey;
    bool triggerShot = false;
    int32_t quality = 0;
    bool showPick = false; // picking it up is told in the feed
    RECORD(AssetPropData, 0, desc, id, nameKey, sprite, knapsackSprite, equipmentIconSprite, equipmentSprite,
           pickSmallSprite, detailKey, describeKey, triggerShot, quality, showPick)
};
struct AssetBloodBottleVolumeData {
    std::string desc;
    int32_t id = 0; // the volume's level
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
    ModelAsset outEffect;         // where it ends without a hit
    std::vector<int32_t> aimInfo; // an aim time, and as which bullet it looks from then on, …
    RECORD(AssetBulletData, 0, desc, id, name, bulletEffect, hitEffect, outEffect, aimInfo)
};
struct AssetGuiseData { // what a player can look like
    std::string key, name;
    int32_t id = 0;
    std::string nameKey;
    int32_t type = 0; // 0 a model, 1 a prop's skin, else a bottle
    ModelAsset model;
    int32_t skinId = 0;
    int32_t level = 0;
    RECORD(AssetGuiseData, 0, key, name, id, nameKey, type, model, skinId, level)
};

// Weapons, potions and all else that can be picked up, as the client shows them; bullets and disguises, too.
class PropAssetConfig : public ClientTable<PropAssetConfig> {
  public:
    ModelAsset pickProgress;
    std::vector<AssetPropData> props;
    std::vector<AssetBloodBottleVolumeData> bloodBottleVolumes;
    std::vector<AssetPropOtherData> otherList;
    std::vector<AssetBulletData> bullets;
    std::vector<int32_t> bottleVolumes; // the upper bound of each level
    std::vector<AssetGuiseData> guises;
    RECORD(PropAssetConfig, 0, pickProgress, props, bloodBottleVolumes, otherList, bullets, bottleVolumes, guises)
    static constexpr const char* Path = "Assets/Packages/Configs/Props/PropAssetConfig.asset";

    // These fail for an unknown key.
    static const AssetPropData& GetAssetPropData(int32_t id);
    static const engine::Sprite* GetPropSprite(int32_t id);
    static const AssetBloodBottleVolumeData& GetAssetBloodBottleVolumeData(int32_t level);
    const AssetPropOtherData& GetAssetPropOtherData(const std::string& key) const; // "knapsack_empty"
    const AssetBulletData& GetAssetBulletData(int32_t id) const;
    static const AssetGuiseData& GetGuiseData(const std::string& key);

    static int32_t GetBottleVolumeLevel(int32_t val); // of a bottle that heals that much
    // How a model shows its skin's level: the views of weapon skins set it.
    static inline std::function<void(engine::Object& model, int32_t level)> ShowSkinLevel;
    static engine::Object* GetGuiseModel(const std::string& key, engine::Object* transform);
    static engine::Object* GetModel(const ModelAsset& assetRef, engine::Object* modelContent, bool worldPositionStays);
};

} // namespace client
