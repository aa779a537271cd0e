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
struct AssetMapData { // the images of a map in one language
    std::string languageKey;
    SpriteAsset birthSprite, miniSprite, bigSprite, miniBirthSprite, bigBirthSprite;
    RECORD(AssetMapData, 0, languageKey, birthSprite, miniSprite, bigSprite, miniBirthSprite, bigBirthSprite)
};
struct AssetLanguageFileData { // a JSON file with a language's texts by key
    std::string languageKey;   // or "DEFAULT"
    std::string file;
    RECORD(AssetLanguageFileData, 0, languageKey, file)
};
struct AssetMultilingualMapData {
    std::string sceneName;
    std::vector<AssetMapData> maps;
    RECORD(AssetMultilingualMapData, 0, sceneName, maps)
};

// All texts and images that depend on the language.
class MultilingualAssetConfig : public ClientTable<MultilingualAssetConfig> {
  public:
    std::vector<AssetLanguageFileData> texts;
    // Texts from the files in `texts`, and additional rows of the table.
    std::vector<AssetMultilingualData> multilingual;
    std::vector<AssetMultilingualImageData> images;
    std::vector<AssetMultilingualMapData> mapList;
    RECORD(MultilingualAssetConfig, 0, texts, multilingual, images, mapList)
    static constexpr const char* Path = "Assets/Packages/Configs/MultilingualAssetConfig.asset";
    static void Init();

    // Falls back to the "DEFAULT" language, then to the key itself.
    static std::string GetContentByKey(std::string_view key);
    std::string GetContent(std::string_view key) const;
    const engine::Sprite* GetSpriteByKey(std::string_view key) const;    // null: none
    const AssetMapData& GetMap2Data(const std::string& sceneName) const; // throws if the scene is unknown
    static const engine::Sprite* GetBirthMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetMiniMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetMiniBirthMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetBigMapSprite(const std::string& sceneName);
    static const engine::Sprite* GetBigBirthMapSprite(const std::string& sceneName);
};

} // namespace client
