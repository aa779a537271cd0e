#include "client/widgets/duv_text.h"

#include "client/framework/game_event.h"
#include "client/tables/multilingual_asset_config.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/ui/sprite.h"

namespace client {

COMPONENT(DuvText, engine::Text, textKey, isResource, SetText)
COMPONENT(DuvImage, engine::Image, imageKey, SetImageKey)

static constexpr const char* LanguageChanged = "Change-Language-Event";

std::string FormatContent(const std::string& text, const std::vector<common::Value>& args) {
    if (args.empty()) return text;
    std::vector<common::FormatArg> list;
    for (const common::Value& arg : args)
        if (arg.Is<int64_t>()) // so that integer formats such as "{0:D2}" work
            list.emplace_back(arg.As<int64_t>());
        else
            list.emplace_back(arg);
    return common::FormatList(text, list);
}

// --- Text

void DuvText::OnAwake() {
    m_useKey = true;
    GameEvent::RegEvent(LanguageChanged, this, [this](const GameEvent::Args&) { ChangeLanguageEvent(); });
}
void DuvText::OnEnable() { ChangeLanguageEvent(); }
void DuvText::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void DuvText::ChangeLanguageEvent() {
    if (!m_useKey) return;
    text = FormatContent(
        isResource ? BaseConfig::GetContentByKey(textKey) : MultilingualAssetConfig::GetContentByKey(textKey), m_pars);
}

void DuvText::SetTextKey(std::string key, std::vector<common::Value> args) {
    textKey = std::move(key);
    SetArgs(std::move(args));
}
void DuvText::SetArgs(std::vector<common::Value> args) {
    m_pars = std::move(args);
    m_useKey = true;
    ChangeLanguageEvent();
}
void DuvText::SetText(std::string txt) {
    m_useKey = false;
    text = std::move(txt);
}

// --- Images

void DuvImage::OnAwake() {
    GameEvent::RegEvent(LanguageChanged, this, [this](const GameEvent::Args&) { ChangeLanguageEvent(); });
}
void DuvImage::OnEnable() { ChangeLanguageEvent(); }
void DuvImage::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void DuvImage::SetImageKey(std::string key) {
    imageKey = std::move(key);
    ChangeLanguageEvent();
}
void DuvImage::ChangeLanguageEvent() { SetSprite(*this, MultilingualAssetConfig::Instance().GetSpriteByKey(imageKey)); }

void SetSprite(engine::Image& image, const engine::Sprite* sprite) { image.sprite = sprite ? sprite->Name : ""; }

} // namespace client
