#pragma once
#include "client/tables/table.h"

namespace client {

struct FruitIconConfig {
    int32_t ID = 0;
    SpriteAsset Icon;
    RECORD(FruitIconConfig, 0, ID, Icon)
};

// Icons of the fruit in versus mode. Their other data is in the simulation's table.
class FruitAssetConfig : public ClientTable<FruitAssetConfig> {
  public:
    std::vector<FruitIconConfig> FruitIcon;
    RECORD(FruitAssetConfig, 0, FruitIcon)
    static constexpr const char* Path = "Assets/Packages/Configs/FruitAssetConfig.asset";

    static const SpriteAsset& GetAssetByID(int32_t id); // throws if there is no icon
};

} // namespace client
