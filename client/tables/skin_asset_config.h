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
    ModelAsset modelReference;  // model for the lobby
    ModelAsset battleReference; // model for battles
    ModelAsset markReference;   // marks the position of a defeated hero; unset: the hero's default
    TextureAsset deadIconReference;
    std::string battleModelKey; // skins with the same key share a battle model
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

// Skins of the heroes. A hero's default skin has the id hero * 100 + 1.
class SkinAssetConfig : public ClientTable<SkinAssetConfig> {
  public:
    std::vector<AssetSkinData> skins;
    std::string skinAllKey = "All";
    std::vector<AssetSkinTypeData> skinTypeList;
    RECORD(SkinAssetConfig, 0, skins, skinAllKey, skinTypeList)
    static constexpr const char* Path = "Assets/Packages/Configs/SkinAssetConfig.asset";

    static const AssetSkinData& GetSkinData(int32_t skinId);         // throws if the id is unknown
    static const AssetSkinData& GetSkinDataByItemId(int32_t itemId); // returns an empty record if not found
    const AssetSkinData& GetAssetSkinData(int32_t id) const;         // returns an empty record if not found
    std::vector<AssetSkinData> GetAssetSkinDataList(int32_t heroId) const;
    static const std::vector<const AssetSkinData*>* GetHeroSkinList(int32_t heroId); // null: none
    static std::optional<std::vector<int32_t>> GetHeroSkinIds(int32_t heroId);       // nullopt: none
    const engine::Sprite* GetSkinSprite(int32_t id) const;
    static int32_t SkinOf(const sim::Avatar& avatar); // the chosen skin, or the hero's default one
    engine::Object* GetSkinModel(int32_t id, engine::Object* modelContent) const; // null: unknown id
    static common::Task<engine::Object*> GetBattleSkinModel(int32_t id, engine::Object* modelContent);

    static const std::string& AllSkinKey();
    static const AssetSkinTypeData& GetSkinTypeData(int32_t level); // returns an empty record if not found
    static const std::vector<AssetSkinTypeData>& AllSkinTypeList(); // starts with the entry for all types
};

} // namespace client
