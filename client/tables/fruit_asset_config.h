#pragma once
#include "client/tables/table.h"

namespace client {

struct FruitIconConfig {
    int32_t ID = 0;
    SpriteAsset Icon;
    RECORD(FruitIconConfig, 0, ID, Icon)
};

// The icons of the versus mode's fruit. What else they are stands in the simulation's table.
class FruitAssetConfig : public ClientTable<FruitAssetConfig> {
  public:
    std::vector<FruitIconConfig> FruitIcon;
    RECORD(FruitAssetConfig, 0, FruitIcon)
    static constexpr const char* Path = "Assets/Packages/Configs/FruitAssetConfig.asset";

    static const SpriteAsset& GetAssetByID(int32_t id); // fails for a fruit without one
};

} // namespace client
