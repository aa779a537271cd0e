#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetBuffData {
    std::string desc;
    int32_t id = 0;
    std::string nameKey, describeKey;
    SpriteAsset sprite;
    int32_t effectId = 0; // effect shown by the buff's graph, for clients that join later
    RECORD(AssetBuffData, 0, desc, id, nameKey, describeKey, sprite, effectId)
};

class BuffAssetConfig : public ClientTable<BuffAssetConfig> {
  public:
    std::vector<AssetBuffData> buffs;
    RECORD(BuffAssetConfig, 0, buffs)
    static constexpr const char* Path = "Assets/Packages/Configs/BuffAssetConfig.asset";

    const AssetBuffData& GetBuffData(int32_t id) const; // returns an empty record if not found
};

} // namespace client
