#include "client/tables/icon_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(IconAssetConfig)

const engine::Sprite* IconAssetConfig::GetAchievementIcon(int32_t id) const {
    return LoadNamed(FirstOrEmpty(achievementIconList, id, &AssetIconData::id).sprite);
}
const engine::Sprite* IconAssetConfig::GetCommonImage(std::string_view key) const {
    return LoadNamed(FirstOrEmpty(commonImageList, key, &AssetCommonImageData::key).sprite);
}

} // namespace client
