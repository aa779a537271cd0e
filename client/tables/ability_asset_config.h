#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetAbilityData {
    std::string desc;
    int32_t id = 0;
    std::string nameKey;
    SpriteAsset sprite, disableSprite;
    std::string titleKey, describeKey;
    RECORD(AssetAbilityData, 0, desc, id, nameKey, sprite, disableSprite, titleKey, describeKey)
};

class AbilityAssetConfig : public ClientTable<AbilityAssetConfig> {
  public:
    std::vector<AssetAbilityData> abilities;
    RECORD(AbilityAssetConfig, 0, abilities)
    static constexpr const char* Path = "Assets/Packages/Configs/AbilityAssetConfig.asset";

    static const AssetAbilityData& GetData(int32_t id); // throws if the id is unknown
    const AssetAbilityData& GetAbilityData(int32_t id) const { return GetData(id); }
};

} // namespace client
