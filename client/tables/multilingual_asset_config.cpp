#include "client/tables/multilingual_asset_config.h"

#include "client/tables/table_load.h"
#include "client/tables/texts.h"
#include "common/json.h"

namespace client {
CLIENT_TABLE(MultilingualAssetConfig)

namespace {

struct MapTexts {
    RowIndex<std::string, AssetMultilingualMapData> ByScene;
    void Build(MultilingualAssetConfig& table) {
        ByScene.Fill(table.mapList, &AssetMultilingualMapData::sceneName, "MultilingualAssetConfig.mapList.sceneName");
    }
};

const engine::Sprite* MapSprite(const std::string& sceneName, SpriteAsset AssetMapData::* which) {
    return LoadNamed(MultilingualAssetConfig::Instance().GetMap2Data(sceneName).*which);
}

void AddTexts(const AssetLanguageFileData& language, std::vector<AssetMultilingualData>& texts) {
    const common::JsonDocument file =
        common::JsonDocument::Parse(engine::Load<engine::TextAsset>(language.file).Text, language.file);
    // Prevents reallocation, since `rows` refers to the keys.
    texts.reserve(texts.size() + file.Root().AsObject().Count());
    std::unordered_map<std::string_view, size_t> rows;
    for (size_t i = 0; i < texts.size(); ++i) rows.emplace(texts[i].key, i);
    for (const common::JsonValue& text : file.Root()) {
        auto [row, isNew] = rows.emplace(text.Name(), texts.size());
        if (isNew) texts.push_back({std::string(text.Name()), {}});
        texts[row->second].languages.push_back({language.languageKey, std::string(text.AsText())});
    }
    engine::Release(language.file); // allows a content update to replace the file
}

} // namespace

void MultilingualAssetConfig::Init() {
    MultilingualAssetConfig& table = Instance();
    for (const AssetLanguageFileData& language : table.texts) AddTexts(language, table.multilingual);
    GetContentByKey("?"); // builds the index, which reports duplicate keys early
}

std::string MultilingualAssetConfig::GetContentByKey(std::string_view key) {
    static TextIndex texts;
    const MultilingualAssetConfig* table = TryInstance();
    if (!table) return BaseConfig::GetContentByKey(key); // for the error message about the missing table
    return texts.Content(table->multilingual, LoadedTable<MultilingualAssetConfig>::Get().Version, key,
                         "MultilingualAssetConfig.multilingual.key");
}
std::string MultilingualAssetConfig::GetContent(std::string_view key) const {
    const AssetMultilingualData& text = FirstOrEmpty(multilingual, key, &AssetMultilingualData::key);
    const std::string& language = BaseConfig::languageKey();
    const std::string* content = ContentIn(text, language.empty() ? "EN" : language);
    return std::string(content ? *content : key);
}
const engine::Sprite* MultilingualAssetConfig::GetSpriteByKey(std::string_view key) const {
    const AssetMultilingualImageData& image = FirstOrEmpty(images, key, &AssetMultilingualImageData::key);
    for (std::string_view language : {std::string_view(BaseConfig::languageKey()), std::string_view("DEFAULT")})
        for (const AssetMultilingualSpriteData& each : image.sprites)
            if (each.languageKey == language) return LoadNamed(each.sprite);
    return nullptr;
}
const AssetMapData& MultilingualAssetConfig::GetMap2Data(const std::string& sceneName) const {
    const AssetMultilingualMapData& map = IndexOf<MapTexts, MultilingualAssetConfig>().ByScene.Get(sceneName);
    return FirstOrEmpty(map.maps, BaseConfig::languageKey(), &AssetMapData::languageKey);
}

const engine::Sprite* MultilingualAssetConfig::GetBirthMapSprite(const std::string& sceneName) {
    return MapSprite(sceneName, &AssetMapData::birthSprite);
}
const engine::Sprite* MultilingualAssetConfig::GetMiniMapSprite(const std::string& sceneName) {
    return MapSprite(sceneName, &AssetMapData::miniSprite);
}
const engine::Sprite* MultilingualAssetConfig::GetMiniBirthMapSprite(const std::string& sceneName) {
    return MapSprite(sceneName, &AssetMapData::miniBirthSprite);
}
const engine::Sprite* MultilingualAssetConfig::GetBigMapSprite(const std::string& sceneName) {
    return MapSprite(sceneName, &AssetMapData::bigSprite);
}
const engine::Sprite* MultilingualAssetConfig::GetBigBirthMapSprite(const std::string& sceneName) {
    return MapSprite(sceneName, &AssetMapData::bigBirthSprite);
}

} // namespace client
