#pragma once
#include "client/tables/table.h"

namespace client {

struct PropSkinAssetData {
    std::string name;
    int32_t id = 0;
    bool isDefault = false;
    int32_t itemId = 0; // 0: available to everyone
    std::string propNameKey, nameKey, descKey;
    ModelAsset useModel, handModel;
    ModelAsset sceneModel; // on the ground
    ModelAsset showModel;
    SpriteAsset showSprite, videoSprite;
    std::string videoUrl;
    int32_t level = 0;
    int32_t bulletId = 0; // bullets fired with this skin
    RECORD(PropSkinAssetData, 0, name, id, isDefault, itemId, propNameKey, nameKey, descKey, useModel, handModel,
           sceneModel, showModel, showSprite, videoSprite, videoUrl, level, bulletId)
    bool IsNull() const { return id == 0; }
    bool VideoIsNull() const { return videoUrl.empty(); }
};
struct PropBoxSkinAssetData {
    std::string name;
    int32_t id = 0;
    std::string nameKey;
    ModelAsset model;
    RECORD(PropBoxSkinAssetData, 0, name, id, nameKey, model)
};
struct PropSkinData { // a prop and its skins
    std::string name;
    int32_t id = 0;
    std::string nameKey;
    SpriteAsset sprite;
    std::string typeKey;
    std::vector<int32_t> skinIds;
    RECORD(PropSkinData, 0, name, id, nameKey, sprite, typeKey, skinIds)
    bool IsNull() const { return id == 0; }
};
struct PropSkinTypeData {
    int32_t id = 0;
    std::string name, typeKey;
    SpriteAsset sprite, sprite1;
    RECORD(PropSkinTypeData, 0, id, name, typeKey, sprite, sprite1)
};

// Skins of weapons and other props: in the hand, on the ground, and in the lobby's catalogue.
class PropSkinAssetConfig : public ClientTable<PropSkinAssetConfig> {
  public:
    ModelAsset light1, light2, light3, light4, light5; // light effects below props on the ground, by level
    std::vector<PropSkinAssetData> propSkins;
    std::vector<PropBoxSkinAssetData> propBoxSkins;
    std::vector<PropSkinData> skins;
    std::string skinAllKey = "All";
    std::vector<PropSkinTypeData> skinTypeList;
    RECORD(PropSkinAssetConfig, 0, light1, light2, light3, light4, light5, propSkins, propBoxSkins, skins, skinAllKey,
           skinTypeList)
    static constexpr const char* Path = "Assets/Packages/Configs/Props/PropSkinAssetConfig.asset";

    static const PropSkinAssetData& GetPropSkinAssetData(int32_t id); // returns an empty record if not found
    static int32_t GetSkinId(int32_t itemId);                         // 0: none
    static const std::vector<int32_t>& DefaultSkinIds();
    static const PropBoxSkinAssetData& GetPropBoxSkinAssetData(int32_t id); // throws if the id is unknown
    static engine::Object* GetPropBoxModel(int32_t id, engine::Object* modelContent);

    static engine::Object* GetModel(const ModelAsset& assetRef, engine::Object* modelContent, bool worldPositionStays);
    static const engine::Object* GetModel(const ModelAsset& assetRef); // the template itself
    static const engine::Material* GetMaterial(const MaterialAsset& assetRef);
    static engine::Object* GetLight(int32_t level, engine::Object* modelContent);

    static const std::vector<std::string>& TypeList(); // starts with skinAllKey
    static const std::vector<const PropSkinData*>& SkinList();
    static const std::vector<const PropSkinData*>* GetSkinList(const std::string& type); // null: no such type
    static const PropSkinData& GetPropSkinData(int32_t id);             // returns an empty record if not found
    static const PropSkinTypeData& GetTypeData(const std::string& key); // throws if the key is unknown
    static int32_t GetPropBySkinId(int32_t skinId);                     // 0: none
    static std::string AssemblyPropSkins(std::string_view propSkins); // adds prop ids: "1101,2203" -> "11,1101,22,2203"
};

} // namespace client
