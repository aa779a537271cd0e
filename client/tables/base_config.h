#pragma once
#include "client/tables/table.h"

namespace lockstep {
class SimMap;
}
namespace client {

struct AssetLanguageData {
    std::string type; // the device's language: "en"
    std::string key;  // ours: "EN"
    RECORD(AssetLanguageData, 0, type, key)
};
struct AssetOpenLanguageData { // one that the settings offer
    std::string languageKey;
    bool isLock = false; // not offered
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

// What the game must know before any asset is loaded: its version, the languages, and the texts of the start. It also
// keeps the chosen language; "Change-Language-Event" tells when texts are to be read anew.
class BaseConfig {
  public:
    int32_t version = 1; // of battles: peers with another one don't meet
    std::string defaultLanguageKey = "EN";
    std::vector<AssetLanguageData> languages;
    std::vector<AssetOpenLanguageData> openLanguages;
    std::vector<AssetMultilingualData> multilingual;
    RECORD(BaseConfig, 0, version, defaultLanguageKey, languages, openLanguages, multilingual)

    static constexpr const char* Path = "BaseConfig";
    static BaseConfig& Instance();
    static void SetInstance(BaseConfig table); // as at a first start, but for the stored language
    static void InitConfig() { Instance(); }
    static void Reload(); // an update may bring a newer one
    static void Init();

    static const std::string& languageKey(); // "EN" while the table isn't loaded
    static void SetLanguageKey(const std::string& key);
    static const std::string& systemLanguageKey();                       // for the device's language
    static const std::string& GetLanguageKey(std::string_view language); // the default one unless it is offered
    static const std::vector<AssetOpenLanguageData>& OpenLanguages();    // the offered ones
    static const AssetOpenLanguageData& GetOpenLanguageData(std::string_view key);
    static int32_t Version() { return Instance().version; }

    static std::string GetContentByKey(std::string_view key);          // the key itself when there is no text
    static const lockstep::SimMap* GetMap(const std::string& mapName); // null: there is none
};

} // namespace client
