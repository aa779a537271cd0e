#include "client/tables/texts.h"

#include "engine/app/input.h"

namespace client {

const std::string* ContentIn(const AssetMultilingualData& text, std::string_view language) {
    const std::string* otherwise = nullptr;
    for (const AssetMultilingualContentData& each : text.languages) {
        if (each.languageKey == language) return &each.content;
        if (!otherwise && each.languageKey == "DEFAULT") otherwise = &each.content;
    }
    return otherwise;
}

// Puts in what the player's keyboard shows on a key: "[Q]".
static std::string WithKeys(std::string text) {
    for (size_t at = 0; (at = text.find('[', at)) != text.npos; ++at)
        if (at + 2 < text.size() && text[at + 2] == ']' && text[at + 1] >= 'A' && text[at + 1] <= 'Z')
            text.replace(at, 3, engine::Input::NameOf(engine::Key(int(engine::Key::A) + text[at + 1] - 'A')));
    return text;
}

std::string TextIndex::Content(const std::vector<AssetMultilingualData>& texts, int version, std::string_view key,
                               const char* field) {
    if (key.empty()) return "";
    const std::string& chosen = BaseConfig::languageKey();
    const bool usesTouch = engine::Input::UsesTouch();
    if (m_version != version || m_language != chosen || m_usesTouch != usesTouch) {
        m_version = version;
        m_language = chosen;
        m_usesTouch = usesTouch;
        m_byKey.clear();
        m_byKey.reserve(texts.size());
        for (const AssetMultilingualData& text : texts)
            if (!m_byKey.emplace(text.key, ContentIn(text, chosen.empty() ? "EN" : chosen)).second)
                throw common::ArgumentError("An item with the same key has already been added. Key: " + text.key +
                                            " (" + field + ")");
        constexpr std::string_view ForKeys = "_Keys";
        for (const AssetMultilingualData& text : texts)
            if (const std::string_view name = text.key; !usesTouch && name.ends_with(ForKeys))
                m_byKey[name.substr(0, name.size() - ForKeys.size())] = m_byKey[name];
    }
    auto found = m_byKey.find(key);
    return found != m_byKey.end() && found->second ? WithKeys(*found->second) : std::string(key);
}

} // namespace client
