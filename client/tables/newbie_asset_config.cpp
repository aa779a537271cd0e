#include "client/tables/newbie_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(NewbieAssetConfig)

namespace {
struct Targets {
    RowIndex<int32_t, AssetNewbieData> ById;
    void Build(NewbieAssetConfig& table) {
        ById.Fill(table.targets, &AssetNewbieData::id, "NewbieAssetConfig.targets.id");
    }
};
} // namespace

const AssetNewbieData& NewbieAssetConfig::GetTargetData(int32_t id) const {
    if (const AssetNewbieData* target = IndexOf<Targets, NewbieAssetConfig>().ById.Find(id)) return *target;
    throw common::KeyNotFoundError(common::Format("NewbieTargetData not found, id:{0}", id));
}

} // namespace client
