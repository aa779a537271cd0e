#pragma once
#include <glm/vec3.hpp>

#include "client/tables/table.h"

namespace client {

struct AssetChestData {
    std::string desc;
    int32_t id = 0, itemId = 0;
    std::string nameKey;
    SpriteAsset sprite, openSprite;
    ModelAsset model;
    glm::vec3 modelScale{1};
    int32_t openTime = 0; // in seconds
    float openCost = 0;   // in diamonds
    std::string coinStr, expStr;
    std::vector<SpriteAsset> rewardSprites;
    std::vector<std::string> rateTexts;
    RECORD(AssetChestData, 0, desc, id, itemId, nameKey, sprite, openSprite, model, modelScale, openTime, openCost,
           coinStr, expStr, rewardSprites, rateTexts)
    bool IsNull() const { return id == 0; }
};

class ChestAssetConfig : public ClientTable<ChestAssetConfig> {
  public:
    std::vector<AssetChestData> chests;
    ModelAsset boxEff, boxRareEff;  // effects while a chest is opened
    int32_t battleChestId = 602201; // reward for a victory
    RECORD(ChestAssetConfig, 0, chests, boxEff, boxRareEff, battleChestId)
    static constexpr const char* Path = "Assets/Packages/Configs/ChestAssetConfig.asset";

    const AssetChestData& GetChestData(int32_t id) const; // returns an empty record if not found
    static const AssetChestData& GetData(int32_t id) { return Instance().GetChestData(id); }
    engine::Object* GetChestModel(int32_t id, engine::Object* parent) const; // null: no model
    static int32_t BattleChestId1() { return Instance().battleChestId; }
};

} // namespace client
