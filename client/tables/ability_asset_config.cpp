#include "client/tables/ability_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(AbilityAssetConfig)

namespace {
struct Abilities {
    RowIndex<int32_t, AssetAbilityData> ById;
    void Build(AbilityAssetConfig& table) {
        ById.Fill(table.abilities, &AssetAbilityData::id, "AbilityAssetConfig.abilities.id");
    }
};
} // namespace

const AssetAbilityData& AbilityAssetConfig::GetData(int32_t id) {
    return IndexOf<Abilities, AbilityAssetConfig>().ById.Get(id);
}

} // namespace client
