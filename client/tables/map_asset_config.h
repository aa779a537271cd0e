#pragma once
#include "client/tables/table.h"

namespace client {

struct MapAssetData {
    std::string mapName; // key
    bool showMinMap = false;
    SpriteAsset sprite;
    bool showBigMap = false;
    ModelAsset bigNode;
    bool showBirthMap = false; // players choose their start position
    ModelAsset birthNode;
    RECORD(MapAssetData, 0, mapName, showMinMap, sprite, showBigMap, bigNode, showBirthMap, birthNode)
    bool IsNull() const { return mapName.empty(); }
    bool HasMin() const { return !IsNull() && showMinMap; }
    bool HasBig() const { return !IsNull() && showBigMap; }
    bool HasBirth() const { return !IsNull() && showBirthMap; }
};

// Which maps are shown during a battle.
class MapAssetConfig : public ClientTable<MapAssetConfig> {
  public:
    std::vector<MapAssetData> mapAssets;
    RECORD(MapAssetConfig, 0, mapAssets)
    static constexpr const char* Path = "Assets/Packages/Configs/MapAssetConfig.asset";

    static const MapAssetData& GetMap(const std::string& mapName); // returns an empty record if not found
    static const MapAssetData& CurrData();                         // of the current scene
};

} // namespace client
