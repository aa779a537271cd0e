#include "client/tables/fruit_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(FruitAssetConfig)

namespace {
struct Icons {
    common::OrderedMap<int32_t, const FruitIconConfig*> ById; // the last one of duplicate ids
    void Build(FruitAssetConfig& table) {
        for (const FruitIconConfig& icon : table.FruitIcon) ById.Set(icon.ID, &icon);
    }
};
} // namespace

const SpriteAsset& FruitAssetConfig::GetAssetByID(int32_t id) {
    return IndexOf<Icons, FruitAssetConfig>().ById[id]->Icon;
}

} // namespace client
