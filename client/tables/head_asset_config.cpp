#include "client/tables/head_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(HeadAssetConfig)

const AssetHeadData& HeadAssetConfig::GetAssetHeadData(int32_t id) const {
    return FirstOrEmpty(heads, id, &AssetHeadData::id);
}
const AssetHeadFrameData& HeadAssetConfig::GetAssetHeadFrameData(int32_t id) const {
    return FirstOrEmpty(headFrames, id, &AssetHeadFrameData::id);
}
const engine::Sprite* HeadAssetConfig::GetHeadDataSprite(int32_t id) const {
    return LoadNamed(GetAssetHeadData(id).sprite);
}

} // namespace client
