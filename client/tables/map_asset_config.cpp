#include "client/tables/map_asset_config.h"

#include "client/framework/duv_scene_manager.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(MapAssetConfig)

namespace {
struct Maps {
    RowIndex<std::string, MapAssetData> ByName;
    void Build(MapAssetConfig& table) {
        ByName.Fill(table.mapAssets, &MapAssetData::mapName, "MapAssetConfig.mapAssets.mapName");
    }
};
} // namespace

const MapAssetData& MapAssetConfig::GetMap(const std::string& mapName) {
    return IndexOf<Maps, MapAssetConfig>().ByName.GetOrEmpty(mapName);
}
const MapAssetData& MapAssetConfig::CurrData() { return GetMap(DuvSceneManager::Instance().CurrentSceneName()); }

} // namespace client
