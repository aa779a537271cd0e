#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetNewbieData {
    int32_t id = 0;
    std::string name;
    std::string txt1Key, txt2Key; // text keys of title and text
    RECORD(AssetNewbieData, 0, id, name, txt1Key, txt2Key)
};

// Texts of the battle tutorial.
class NewbieAssetConfig : public ClientTable<NewbieAssetConfig> {
  public:
    std::vector<AssetNewbieData> targets;
    RECORD(NewbieAssetConfig, 0, targets)
    static constexpr const char* Path = "Assets/Packages/Configs/NewbieAssetConfig.asset";

    const AssetNewbieData& GetTargetData(int32_t id) const; // throws KeyNotFoundError with the id
};

} // namespace client
