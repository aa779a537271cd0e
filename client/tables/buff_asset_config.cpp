#include "client/tables/buff_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(BuffAssetConfig)

namespace {
struct Buffs {
    RowIndex<int32_t, AssetBuffData> ById;
    void Build(BuffAssetConfig& table) { ById.Fill(table.buffs, &AssetBuffData::id, "BuffAssetConfig.buffs.id"); }
};
} // namespace

const AssetBuffData& BuffAssetConfig::GetBuffData(int32_t id) const {
    return IndexOf<Buffs, BuffAssetConfig>().ById.GetOrEmpty(id);
}

} // namespace client
