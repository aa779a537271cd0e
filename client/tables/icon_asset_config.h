#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetIconData {
    int32_t id = 0;
    SpriteAsset sprite;
    RECORD(AssetIconData, 0, id, sprite)
};
struct AssetCommonImageData {
    std::string key, desc;
    SpriteAsset sprite;
    RECORD(AssetCommonImageData, 0, key, desc, sprite)
};

class IconAssetConfig : public ClientTable<IconAssetConfig> {
  public:
    std::vector<AssetIconData> achievementIconList;
    std::vector<AssetCommonImageData> commonImageList;
    RECORD(IconAssetConfig, 0, achievementIconList, commonImageList)
    static constexpr const char* Path = "Assets/Packages/Configs/IconAssetConfig.asset";

    const engine::Sprite* GetAchievementIcon(int32_t id) const; // null: not found
    const engine::Sprite* GetCommonImage(std::string_view key) const;
};

} // namespace client
