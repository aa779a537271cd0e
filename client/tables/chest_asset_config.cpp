#include "client/tables/chest_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(ChestAssetConfig)

const AssetChestData& ChestAssetConfig::GetChestData(int32_t id) const {
    return FirstOrEmpty(chests, id, &AssetChestData::id);
}
engine::Object* ChestAssetConfig::GetChestModel(int32_t id, engine::Object* parent) const {
    const AssetChestData& chest = GetChestData(id);
    engine::Object* model = InstantiateNamed(chest.model, parent);
    if (!model) return nullptr;
    model->Scale = chest.modelScale;
    model->SetActive(true);
    return model;
}

} // namespace client
