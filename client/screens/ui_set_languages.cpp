#include "client/screens/ui_set_languages.h"

#include "client/framework/engine_object_extend.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"

namespace client {

COMPONENT(UISetLanguageItem, engine::Component, btn, selectNode, text, text2, OnClick)
COMPONENT(UISetLanguages, engine::Component, languageText, languageNode, languageContent, languageItem,
          OnClickLanguageBtn, OnClickApplyLanguage, OnClickCloseLanguage)

void UISetLanguageItem::Init(const AssetOpenLanguageData& data, std::function<void(const std::string&)> action) {
    m_data = data;
    m_action = std::move(action);
    Owner().SetActive(!data.languageKey.empty());
    for (const auto& label : {text, text2})
        if (label) label->SetTextKey(data.nameKey);
}
void UISetLanguageItem::Mark(const std::string& key) { SetShown(selectNode, m_data.languageKey == key); }
void UISetLanguageItem::OnClick() {
    if (m_action) m_action(m_data.languageKey);
}

void UISetLanguages::OnEnable() {
    ShowName();
    SetShown(languageNode, false);
}
void UISetLanguages::ShowName() {
    const std::string key = BaseConfig::languageKey();
    const AssetOpenLanguageData& language = BaseConfig::GetOpenLanguageData(key);
    if (language.IsNull())
        languageText->SetText(key);
    else
        languageText->SetTextKey(language.nameKey);
}

void UISetLanguages::OnClickLanguageBtn() {
    const auto& languages = BaseConfig::OpenLanguages();
    if (m_languageItems.empty()) languageItem->Owner().SetActive(false);
    while (m_languageItems.size() < languages.size())
        m_languageItems.emplace_back(
            engine::Instantiate(languageItem->Owner(), languageContent.Get()).Get<UISetLanguageItem>());
    for (size_t i = 0; i < m_languageItems.size(); ++i) {
        if (i < languages.size())
            m_languageItems[i]->Init(languages[i], [this](const std::string& key) { OnClickLanguage(key); });
        else
            m_languageItems[i]->Init({}, {});
    }
    OnClickLanguage(BaseConfig::languageKey());
    SetShown(languageNode, !languages.empty());
}
void UISetLanguages::OnClickLanguage(const std::string& key) {
    m_curLanguageKey = key;
    for (const auto& item : m_languageItems) item->Mark(key);
}
void UISetLanguages::OnClickApplyLanguage() {
    if (m_curLanguageKey != BaseConfig::languageKey()) {
        BaseConfig::SetLanguageKey(m_curLanguageKey);
        ShowName();
    }
    OnClickCloseLanguage();
}
void UISetLanguages::OnClickCloseLanguage() {
    if (!languageNode || !languageNode->IsActive()) return;
    client::Hide(*languageNode, [node = languageNode] { SetShown(node, false); });
}

} // namespace client
