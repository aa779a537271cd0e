#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetNewbieData {
    int32_t id = 0;
    std::string name;
    std::string txt1Key, txt2Key; // title and text
    RECORD(AssetNewbieData, 0, id, name, txt1Key, txt2Key)
};

// What the battle's tutorial says.
class NewbieAssetConfig : public ClientTable<NewbieAssetConfig> {
  public:
    std::vector<AssetNewbieData> targets;
    RECORD(NewbieAssetConfig, 0, targets)
    static constexpr const char* Path = "Assets/Packages/Configs/NewbieAssetConfig.asset";

    const AssetNewbieData& GetTargetData(int32_t id) const; // KeyNotFoundError with the id
};

} // namespace client
