#pragma once
#include <functional>
#include <string>
#include <vector>

#include "client/tables/base_config.h"
#include "engine/scene/object.h"

namespace engine {
struct Button;
}
namespace client {

class DuvText;

// One language of the list.
class UISetLanguageItem : public engine::Component {
  public:
    engine::Ref<engine::Button> btn;
    engine::Ref<engine::Object> selectNode;
    engine::Ref<DuvText> text, text2;

    void Init(const AssetOpenLanguageData& data, std::function<void(const std::string&)> action); // empty data: hidden
    void Mark(const std::string& key);
    void OnClick();

  private:
    AssetOpenLanguageData m_data;
    std::function<void(const std::string&)> m_action;
};

// The button with the current language, and the list that it opens.
class UISetLanguages : public engine::Component {
  public:
    engine::Ref<DuvText> languageText;
    engine::Ref<engine::Object> languageNode, languageContent;
    engine::Ref<UISetLanguageItem> languageItem;

    void OnClickLanguageBtn();
    void OnClickLanguage(const std::string& key);
    void OnClickApplyLanguage();
    void OnClickCloseLanguage();
    void OnEnable() override;

  private:
    void ShowName();
    std::vector<engine::Ref<UISetLanguageItem>> m_languageItems;
    std::string m_curLanguageKey; // selected in the list; Apply sets it
};

} // namespace client
