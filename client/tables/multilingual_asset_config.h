#pragma once
#include "client/tables/base_config.h"

namespace client {

struct AssetMultilingualSpriteData {
    std::string languageKey; // or "DEFAULT"
    SpriteAsset sprite;
    RECORD(AssetMultilingualSpriteData, 0, languageKey, sprite)
};
struct AssetMultilingualImageData {
    std::string key;
    std::vector<AssetMultilingualSpriteData> sprites;
    RECORD(AssetMultilingualImageData, 0, key, sprites)
};
struct AssetMapData { // a map's pictures in one language
    std::string languageKey;
    SpriteAsset birthSprite, miniSprite, bigSprite, miniBirthSprite, bigBirthSprite;
    RECORD(AssetMapData, 0, languageKey, birthSprite, miniSprite, bigSprite, miniBirthSprite, bigBirthSprite)
};
struct AssetLanguageFileData { // a language's texts by key, as one JSON object
    std::string languageKey;   // or "DEFAULT"
    std::string file;
    RECORD(AssetLanguageFileData, 0, languageKey, file)
};
struct AssetMultilingualMapData {
    std::string sceneName;
    std::vector<AssetMapData> maps;
    RECORD(AssetMultilingualMapData, 0, sceneName, maps)
};

// All texts and pictures that differ by language.
class MultilingualAssetConfig : public ClientTable<MultilingualAssetConfig> {
  public:
    std::vector<AssetLanguageFileData> texts;
    std::vector<AssetMultilingualData> multilingual; // what the files of "texts" say, and rows of its own
    std::vector<AssetMultilingualImageData> images;
    std::vector<AssetMultilingualMapData> mapList;
    RECORD(MultilingualAssetConfig, 0, texts, multilingual, images, mapList)
    static constexpr const char* Path = "Assets/Packages/Configs/MultilingualAssetConfig.asset";
    static void Init();

    // In the current language, else the "DEFAULT" one, else the key itself.
    static std::string GetContentByKey(std::string_view key);
    std::string GetContent(std::string_view key) const;
    const engine::Sprite* GetSpriteByKey(std::string_view key) const;    // null: none
    const AssetMapData& GetMap2Data(const std::string& sceneName) const; // fails for an unknown scene
    static const engine::Sprite* GetBirthMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetMiniMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetMiniBirthMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetBigMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetBigBirthMapSprite(const std::string& sceneName);
};

} // namespace client
