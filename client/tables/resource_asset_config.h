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

// How panels and buttons move and sound when their templates say nothing else.
class ResourceAssetConfig : public ClientTable<ResourceAssetConfig> {
  public:
    ModelAsset bgmAudioRef; // plays the lobby's music
    ClipAsset panelEnableClip, panelDisableClip;
    ClipAsset nodeEnableClip, nodeDisableClip;
    ClipAsset btnNormalClip, btnPressedClip, btnReleasedClip;
    SoundAsset btnAudioRef;
    ClipAsset prizeDefaultClip, prizeCanGetClip, prizeGotClip;
    std::vector<RAAnData> raAnList; // of flying rewards
    RECORD(ResourceAssetConfig, 0, bgmAudioRef, panelEnableClip, panelDisableClip, nodeEnableClip, nodeDisableClip,
           btnNormalClip, btnPressedClip, btnReleasedClip, btnAudioRef, prizeDefaultClip, prizeCanGetClip, prizeGotClip,
           raAnList)
    static constexpr const char* Path = "Assets/Packages/Configs/ResourceAssetConfig.asset";
    static ResourceAssetConfig& Instance();
    void Init();
    static inline common::Event<const ResourceAssetConfig&> Applied; // at each use, for the lobby's music

    static const std::vector<RAAnType>& AllRAAnTypes();
    static const ClipAsset* GetRAAnAssetRef(RAAnType type); // null: none
    static const engine::AnimationClip* GetRAAnClip(RAAnType type);
};

} // namespace client
