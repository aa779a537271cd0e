#pragma once
#include <string>
#include <vector>

#include "common/value.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

// Words and pictures in the player's language; they change with it.
//     title->SetTextKey("Battle_Rank", {3, 22});      a key without a text shows as itself
namespace client {

// The text with its places filled. Without arguments its braces stay. FormatError: it wants more than there are.
std::string FormatContent(const std::string& text, const std::vector<common::Value>& args);

class DuvText : public engine::Text {
  public:
    std::string textKey;
    bool isResource = false; // one of the texts that are there before any table is loaded

    void SetTextKey(std::string key, std::vector<common::Value> args = {});
    void SetArgs(std::vector<common::Value> args);
    void SetText(std::string txt); // as it stands, whatever the language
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

// Shows what a table names; null: a plain box.
void SetSprite(engine::Image& image, const engine::Sprite* sprite);

} // namespace client
