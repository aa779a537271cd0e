#pragma once
#include "client/tables/table.h"

namespace lockstep {
class SimMap;
}
namespace client {

struct AssetLanguageData {
    std::string type; // device language, as "en"
    std::string key;  // the game's language key, as "EN"
    RECORD(AssetLanguageData, 0, type, key)
};
struct AssetOpenLanguageData { // a language in the settings
    std::string languageKey;
    bool isLock = false; // not available
    std::string nameKey;
    RECORD(AssetOpenLanguageData, 0, languageKey, isLock, nameKey)
    bool IsNull() const { return languageKey.empty(); }
};
struct AssetMultilingualContentData {
    std::string languageKey; // or "DEFAULT"
    std::string content;
    RECORD(AssetMultilingualContentData, 0, languageKey, content)
};
struct AssetMultilingualData {
    std::string key;
    std::vector<AssetMultilingualContentData> languages;
    RECORD(AssetMultilingualData, 0, key, languages)
};

// Basic data needed before any asset is loaded: the version, the languages, and the texts of the launch screen. It also
// stores the chosen language, and dispatches "Change-Language-Event" when it changes.
class BaseConfig {
  public:
    int32_t version = 1; // battle protocol: players with different versions aren't matched
    std::string defaultLanguageKey = "EN";
    std::vector<AssetLanguageData> languages;
    std::vector<AssetOpenLanguageData> openLanguages;
    std::vector<AssetMultilingualData> multilingual;
    RECORD(BaseConfig, 0, version, defaultLanguageKey, languages, openLanguages, multilingual)

    static constexpr const char* Path = "BaseConfig";
    static BaseConfig& Instance();
    static void SetInstance(BaseConfig table); // resets everything but the stored language
    static void InitConfig() { Instance(); }
    static void Reload(); // after a content update
    static void Init();

    static const std::string& languageKey(); // "EN" until the table is loaded
    static void SetLanguageKey(const std::string& key);
    static const std::string& systemLanguageKey();                       // language of the device
    static const std::string& GetLanguageKey(std::string_view language); // the default language if it isn't available
    static const std::vector<AssetOpenLanguageData>& OpenLanguages();    // available languages
    static const AssetOpenLanguageData& GetOpenLanguageData(std::string_view key);
    static int32_t Version() { return Instance().version; }

    static std::string GetContentByKey(std::string_view key);          // returns the key if there is no text
    static const lockstep::SimMap* GetMap(const std::string& mapName); // null: no such map
};

} // namespace client
