#pragma once
#include <string>
#include <vector>

#include "common/value.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

// Localization: text and images in the player's language, updated when the language changes.
//     title->SetTextKey("Battle_Rank", {3, 22});      a key without a translation is shown as it is
namespace client {

// Fills the placeholders of a text. Without arguments, the text stays unchanged. Throws FormatError if arguments are
// missing.
std::string FormatContent(const std::string& text, const std::vector<common::Value>& args);

class DuvText : public engine::Text {
  public:
    std::string textKey;
    bool isResource = false; // one of the built-in texts, available before any table is loaded

    void SetTextKey(std::string key, std::vector<common::Value> args = {});
    void SetArgs(std::vector<common::Value> args);
    void SetText(std::string txt); // shows the text as it is, in any language
    void ChangeLanguageEvent();

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    bool m_useKey = true;
    std::vector<common::Value> m_pars;
};

class DuvImage : public engine::Image {
  public:
    std::string imageKey;

    void SetImageKey(std::string key);
    void ChangeLanguageEvent();

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
};

// Shows a sprite; null: a plain box.
void SetSprite(engine::Image& image, const engine::Sprite* sprite);

} // namespace client
