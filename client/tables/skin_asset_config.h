#pragma once
#include <optional>

#include "client/tables/table.h"
#include "common/task.h"

namespace sim {
struct Avatar;
}
namespace client {

struct AssetSkinData {
    int32_t id = 0, itemId = 0, heroId = 0, level = 0;
    std::string name, description, nameKey, descKey;
    SpriteAsset spriteReference;
    ModelAsset modelReference;  // in the lobby
    ModelAsset battleReference; // in battle
    ModelAsset markReference;   // what stays where he fell; none: his hero's
    TextureAsset deadIconReference;
    std::string battleModelKey; // skins with the same one share a battle model
    int32_t battleModelLevel = 0;
    RECORD(AssetSkinData, 0, id, itemId, heroId, level, name, description, nameKey, descKey, spriteReference,
           modelReference, battleReference, markReference, deadIconReference, battleModelKey, battleModelLevel)
    bool IsNull() const { return id == 0; }
};
struct AssetSkinTypeData {
    int32_t id = 0, level = 0;
    std::string key;
    RECORD(AssetSkinTypeData, 0, id, level, key)
};

// The heroes' skins. A hero's default one has the id hero * 100 + 1.
class SkinAssetConfig : public ClientTable<SkinAssetConfig> {
  public:
    std::vector<AssetSkinData> skins;
    std::string skinAllKey = "All";
    std::vector<AssetSkinTypeData> skinTypeList;
    RECORD(SkinAssetConfig, 0, skins, skinAllKey, skinTypeList)
    static constexpr const char* Path = "Assets/Packages/Configs/SkinAssetConfig.asset";

    static const AssetSkinData& GetSkinData(int32_t skinId);         // fails for an unknown one
    static const AssetSkinData& GetSkinDataByItemId(int32_t itemId); // the empty record on a miss
    const AssetSkinData& GetAssetSkinData(int32_t id) const;         // the same
    std::vector<AssetSkinData> GetAssetSkinDataList(int32_t heroId) const;
    static const std::vector<const AssetSkinData*>* GetHeroSkinList(int32_t heroId); // null: the hero has none
    static std::optional<std::vector<int32_t>> GetHeroSkinIds(int32_t heroId);       // nothing: likewise
    const engine::Sprite* GetSkinSprite(int32_t id) const;
    static int32_t SkinOf(const sim::Avatar& avatar); // what he wears: the chosen one, else his hero's default
    engine::Object* GetSkinModel(int32_t id, engine::Object* modelContent) const; // null for an unknown one
    static common::Task<engine::Object*> GetBattleSkinModel(int32_t id, engine::Object* modelContent);

    static const std::string& AllSkinKey();
    static const AssetSkinTypeData& GetSkinTypeData(int32_t level); // the empty record on a miss
    static const std::vector<AssetSkinTypeData>& AllSkinTypeList(); // the one for all first
};

} // namespace client
