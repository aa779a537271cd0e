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
    int32_t openTime = 0; // s
    float openCost = 0;   // diamonds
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
    ModelAsset boxEff, boxRareEff;  // while one opens
    int32_t battleChestId = 602201; // for a victory
    RECORD(ChestAssetConfig, 0, chests, boxEff, boxRareEff, battleChestId)
    static constexpr const char* Path = "Assets/Packages/Configs/ChestAssetConfig.asset";

    const AssetChestData& GetChestData(int32_t id) const; // the empty record on a miss
    static const AssetChestData& GetData(int32_t id) { return Instance().GetChestData(id); }
    engine::Object* GetChestModel(int32_t id, engine::Object* parent) const; // null: none
    static int32_t BattleChestId1() { return Instance().battleChestId; }
};

} // namespace client
