#pragma once
#include "client/tables/enums.h"
#include "client/tables/table.h"

namespace client {

class SquadAssetConfig : public ClientTable<SquadAssetConfig> {
  public:
    bool openSquad = true;
    StoreCostType costType = StoreCostType::Coin; // currency for creating a squad
    int32_t costValue = 20;
    std::vector<SpriteAsset> squadBackgrounds, squadIcons, squadItemBackgrounds;
    std::vector<SpriteAsset> memberActivityBackgrounds, memberBackgrounds, memberMainBackgrounds;
    std::vector<MaterialAsset> fontMaterials;
    RECORD(SquadAssetConfig, 0, openSquad, costType, costValue, squadBackgrounds, squadIcons, squadItemBackgrounds,
           memberActivityBackgrounds, memberBackgrounds, memberMainBackgrounds, fontMaterials)
    static constexpr const char* Path = "Assets/Packages/Configs/SquadAssetConfig.asset";

    // By position in the list; throw ArgumentOutOfRangeError.
    static const engine::Sprite* GetIconBackgroundSprite(int32_t index);
    static const engine::Sprite* GetSquadIconSprite(int32_t index);
    static const engine::Sprite* GetSquadItemBackgroundSprite(int32_t index);
    static const engine::Sprite* GetMemberActivityBackgroundSprite(int32_t index);
    static const engine::Sprite* GetMemberBackgroundSprite(int32_t index);
    static const engine::Sprite* GetMemberMainBackgroundSprite(int32_t index);
    static const engine::Material* GetFontMaterial(int32_t index);
};

} // namespace client
