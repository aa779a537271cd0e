#pragma once
#include "client/tables/enums.h"
#include "client/tables/table.h"
#include "common/event.h"

namespace client {

struct RAAnData {
    RAAnType type{};
    ClipAsset clip;
    RECORD(RAAnData, 0, type, clip)
};

// Default animations and sounds of panels and buttons.
class ResourceAssetConfig : public ClientTable<ResourceAssetConfig> {
  public:
    ModelAsset bgmAudioRef; // template that plays the lobby's music
    ClipAsset panelEnableClip, panelDisableClip;
    ClipAsset nodeEnableClip, nodeDisableClip;
    ClipAsset btnNormalClip, btnPressedClip, btnReleasedClip;
    SoundAsset btnAudioRef;
    ClipAsset prizeDefaultClip, prizeCanGetClip, prizeGotClip;
    std::vector<RAAnData> raAnList; // for flying rewards
    RECORD(ResourceAssetConfig, 0, bgmAudioRef, panelEnableClip, panelDisableClip, nodeEnableClip, nodeDisableClip,
           btnNormalClip, btnPressedClip, btnReleasedClip, btnAudioRef, prizeDefaultClip, prizeCanGetClip, prizeGotClip,
           raAnList)
    static constexpr const char* Path = "Assets/Packages/Configs/ResourceAssetConfig.asset";
    static ResourceAssetConfig& Instance();
    void Init();
    // Raised each time the table is accessed, for the lobby's music.
    static inline common::Event<const ResourceAssetConfig&> Applied;

    static const std::vector<RAAnType>& AllRAAnTypes();
    static const ClipAsset* GetRAAnAssetRef(RAAnType type); // null: none
    static const engine::AnimationClip* GetRAAnClip(RAAnType type);
};

} // namespace client
