#include "client/tables/base_config.h"

#include <optional>

#include "client/framework/game_event.h"
#include "client/tables/table_load.h"
#include "client/tables/texts.h"
#include "engine/app/device.h"
#include "engine/app/input.h"
#include "engine/app/settings.h"
#include "lockstep/assets/map.h"
#include "sim/setup/map_path.h"

namespace client {
namespace {

constexpr const char* LanguageSetting = "Current-Language-Key_5";

struct Languages {
    common::OrderedMap<std::string, std::string> OfDevice;
    RowIndex<std::string, AssetOpenLanguageData> ByKey;
    std::vector<AssetOpenLanguageData> Open;
};
struct Base {
    std::unique_ptr<BaseConfig> Table;
    bool IsInit = false;
    std::string LanguageKey; // empty: not read yet, or none is stored
    std::optional<client::Languages> Languages;
    std::unordered_map<std::string, const lockstep::SimMap*> Maps;
    TextIndex Texts;
};
Base& State() {
    static Base base;
    return base;
}

void NotifyTextsChanged() { GameEvent::DispatchEvent("Change-Language-Event"); }
[[maybe_unused]] const common::Connection s_byTouch = engine::Input::OnUsesTouchChanged.Add(&NotifyTextsChanged);

const Languages& InitLanguage() {
    Base& base = State();
    if (base.Languages) return *base.Languages;
    const BaseConfig& table = BaseConfig::Instance();
    if (base.Languages) return *base.Languages; // initialized recursively while the table was loaded
    Languages& languages = base.Languages.emplace();
    for (const AssetLanguageData& each : table.languages)
        AddUnique(languages.OfDevice, each.type, each.key, "BaseConfig.languages.type");
    for (const AssetOpenLanguageData& each : table.openLanguages) {
        if (each.isLock) continue;
        languages.ByKey.Add(each.languageKey, each, "BaseConfig.openLanguages.languageKey");
        languages.Open.push_back(each);
    }
    return languages;
}

} // namespace

BaseConfig& BaseConfig::Instance() {
    Base& base = State();
    if (!base.Table) SetInstance(engine::Load<BaseConfig>(Path));
    return *base.Table;
}
void BaseConfig::SetInstance(BaseConfig table) {
    State() = {};
    State().Table = std::make_unique<BaseConfig>(std::move(table));
    Init();
}
void BaseConfig::Reload() {
    engine::Release(Path);
    if (const BaseConfig* newer = engine::TryLoad<BaseConfig>(Path)) SetInstance(BaseConfig(*newer));
}
void BaseConfig::Init() {
    if (std::exchange(State().IsInit, true)) return;
    InitLanguage();
    if (languageKey().empty()) SetLanguageKey(systemLanguageKey());
}

const std::string& BaseConfig::languageKey() {
    static const std::string english = "EN";
    Base& base = State();
    if (!base.Table) return english;
    if (base.LanguageKey.empty()) base.LanguageKey = engine::Settings::GetText(LanguageSetting);
    return base.LanguageKey;
}
void BaseConfig::SetLanguageKey(const std::string& key) {
    State().LanguageKey = key;
    engine::Settings::SetText(LanguageSetting, key);
    NotifyTextsChanged();
}
const std::string& BaseConfig::systemLanguageKey() { return GetLanguageKey(engine::Device::Language()); }
const std::string& BaseConfig::GetLanguageKey(std::string_view language) {
    const Languages& languages = InitLanguage();
    const std::string* key = languages.OfDevice.TryGet(language);
    if (!key) key = languages.OfDevice.TryGet(language.substr(0, language.find('-'))); // "pt-BR" falls back to "pt"
    return key && languages.ByKey.Contains(*key) ? *key : Instance().defaultLanguageKey;
}
const std::vector<AssetOpenLanguageData>& BaseConfig::OpenLanguages() { return InitLanguage().Open; }
const AssetOpenLanguageData& BaseConfig::GetOpenLanguageData(std::string_view key) {
    return InitLanguage().ByKey.GetOrEmpty(std::string(key));
}

std::string BaseConfig::GetContentByKey(std::string_view key) {
    const BaseConfig& table = Instance();
    Init();
    return State().Texts.Content(table.multilingual, 1, key, "BaseConfig.multilingual.key");
}

const lockstep::SimMap* BaseConfig::GetMap(const std::string& mapName) {
    auto [known, isNew] = State().Maps.try_emplace(mapName, nullptr);
    std::string path = sim::MapAssetPath(mapName);
    if (isNew && engine::IsAsset(path)) known->second = SimAssets().Find<lockstep::SimMap>(path);
    return known->second;
}

} // namespace client
