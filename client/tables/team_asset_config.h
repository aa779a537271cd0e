#pragma once
#include "client/tables/table.h"

namespace client {

class TeamAssetConfig : public ClientTable<TeamAssetConfig> {
  public:
    std::vector<int32_t> starNums;
    RECORD(TeamAssetConfig, 0, starNums)
    static constexpr const char* Path = "Assets/Packages/Configs/TeamAssetConfig.asset";
};

} // namespace client
