#pragma once
#include "client/tables/table.h"

namespace client {

struct AssetHeadData {
    std::string nameKey;
    int32_t id = 0;
    SpriteAsset sprite, lockedSprite;
    std::string describeKey;
    bool show = false, isLocked = false;
    RECORD(AssetHeadData, 0, nameKey, id, sprite, lockedSprite, describeKey, show, isLocked)
    bool IsNull() const { return id == 0; }
};
struct AssetHeadFrameData {
    std::string nameKey;
    int32_t id = 0;
    SpriteAsset sprite, lockedSprite;
    std::string describeKey;
    bool show = false, isLocked = false;
    RECORD(AssetHeadFrameData, 0, nameKey, id, sprite, lockedSprite, describeKey, show, isLocked)
    bool IsNull() const { return id == 0; }
};

// Avatar pictures of players, and their frames.
class HeadAssetConfig : public ClientTable<HeadAssetConfig> {
  public:
    std::vector<AssetHeadData> heads;
    std::vector<AssetHeadFrameData> headFrames;
    RECORD(HeadAssetConfig, 0, heads, headFrames)
    static constexpr const char* Path = "Assets/Packages/Configs/HeadAssetConfig.asset";

    const AssetHeadData& GetAssetHeadData(int32_t id) const; // returns an empty record if not found
    const AssetHeadFrameData& GetAssetHeadFrameData(int32_t id) const;
    const engine::Sprite* GetHeadDataSprite(int32_t id) const;
};

} // namespace client
