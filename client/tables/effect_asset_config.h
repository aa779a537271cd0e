#pragma once
#include <unordered_map>

#include "client/tables/effect_types.h"
#include "client/tables/table.h"

namespace client {

struct EffectAssetData {
    std::string Name;
    int32_t Id = 0;
    EffectMountPoint Position{};
    EffectSpecialType SpecialType{};
    bool CameraShake = false;
    ModelAsset Model;
    float VaildTime = 0; // duration in seconds; 0 means one second
    RECORD(EffectAssetData, 0, Name, Id, Position, SpecialType, CameraShake, Model, VaildTime)
    bool NoModel() const { return !Model.IsSet(); }
};
struct EffectBySkinData {
    int32_t skinId = 0, effectId = 0;
    RECORD(EffectBySkinData, 0, skinId, effectId)
};
struct NeEffectAssetData { // replacement of an effect, depending on the skin
    std::string Name;
    int32_t Id = 0;       // id of the effect to replace
    int32_t effectId = 0; // for skins that aren't in the list
    std::vector<EffectBySkinData> effectBySkinList;
    std::unordered_map<int32_t, int32_t> EffectBySkinDict;
    RECORD(NeEffectAssetData, 0, Name, Id, effectId, effectBySkinList)
};

struct KillSignData { // an effect that players can choose to show above defeated opponents
    int32_t id = 0;   // id of the effect; 0: none
    std::string nameKey;
    SpriteAsset sprite;
    RECORD(KillSignData, 0, id, nameKey, sprite)
};

class EffectAssetConfig : public ClientTable<EffectAssetConfig> {
  public:
    std::vector<EffectAssetData> effects;
    std::vector<NeEffectAssetData> effectList;
    std::vector<KillSignData> killSigns;
    RECORD(EffectAssetConfig, 0, effects, effectList, killSigns)
    static constexpr const char* Path = "Assets/Packages/Configs/EffectAssetConfig.asset";

    const EffectAssetData& GetEffectData(int32_t id) const; // throws if the id is unknown
    static int32_t GetNeEffectId(int32_t id, int32_t skinId);
    static const EffectAssetData& GetEffect(int32_t effectId, int32_t skinId); // the variant for the skin
};

} // namespace client
