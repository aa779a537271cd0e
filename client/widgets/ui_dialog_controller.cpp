#include "client/widgets/ui_dialog_controller.h"

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/overlay.h"
#include "client/widgets/ui_tip.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(UIDialog, engine::Component, cancelNode, okText, contentText, OnClickOkBtn, OnClickCancelBtn)
COMPONENT(UIDialogTipTextItem, engine::Component, text, bgRect, an, inClip, outClip, RemoveThis)
COMPONENT(UIDialogTip, engine::Component, item, delayTime)
COMPONENT(UIDialogController, engine::Component, dialogTip, dialogPage, ShowTip)
COMPONENT(UITip, engine::Component, topText, middleText, bottomText, showTopTime, showMiddleTime, showBottomTime,
          ShowTopText, ShowMiddleText, ShowBottomText, CloseText)

// --- UIDialog

void UIDialog::Show(const std::string& content, const std::string& okBtnKey, std::function<void()> confirmCb,
                    bool hideCancel, const std::vector<common::Value>& args) {
    FinishClosing(); // runs the callback of the previous question, if it is still pending
    Owner().SetActive(true);
    if (contentText) contentText->SetTextKey(content, args);
    if (okText) okText->SetTextKey(okBtnKey);
    m_confirmCb = std::move(confirmCb);
    SetShown(cancelNode, !hideCancel);
}

void UIDialog::CloseThen(std::function<void()> call) {
    if (m_closing) return;
    m_closing = [call = std::move(call)] {
        if (call) call();
    };
    DuvPanel::Disable(&Owner(), [self = engine::Ref<UIDialog>(this)] {
        if (self) self->FinishClosing();
    });
}
void UIDialog::FinishClosing() {
    auto end = std::exchange(m_closing, nullptr);
    if (!end) return;
    Owner().SetActive(false);
    end(); // the callback may show the dialog again
}
void UIDialog::OnClickOkBtn() { CloseThen(m_confirmCb); }
void UIDialog::OnClickCancelBtn() { CloseThen({}); }
bool UIDialog::Asks(const std::string& content) const {
    return Owner().IsActive() && contentText && contentText->textKey == content;
}

// --- UIDialogTip

void UIDialogTip::ShowText(const std::string& key, float time) {
    engine::Object& made = engine::Instantiate(item->Owner(), &Owner());
    made.Get<UIDialogTipTextItem>()->ShowText(key, time == 0 ? delayTime : time);
}

static std::string NameOf(const engine::Asset<engine::AnimationClip>& clip) {
    return clip.Path.substr(clip.Path.find_last_of("/|") + 1);
}
void UIDialogTipTextItem::ShowText(const std::string& key, float delayTime) {
    constexpr float Margin = 30;
    Owner().SetActive(true);
    if (an && inClip.IsSet()) an->PlayQueued(NameOf(inClip));
    m_delayTime = delayTime;
    if (!text) return;
    text->SetTextKey(key);
    const float width = text->PreferredWidth();
    engine::SetWidth(text->Owner(), width);
    if (bgRect) engine::SetWidth(*bgRect, width + Margin);
}
void UIDialogTipTextItem::OnLateFrame() {
    if (m_delayTime < 0) return;
    m_delayTime -= engine::Time::Delta();
    if (m_delayTime > 0) return;
    m_delayTime = -1;
    if (!an || !outClip.IsSet() || !an->Play(NameOf(outClip))) RemoveThis();
}
void UIDialogTipTextItem::RemoveThis() { Owner().Destroy(); }

// --- UIDialogController

static engine::Ref<UIDialogController> s_dialogs;
UIDialogController& UIDialogController::Instance() { return OverlayOf(s_dialogs); }
void UIDialogController::OnAwake() {
    s_dialogs = this;
    for (const char* end : {"OnMatchFound", "Lobby_Unloaded_Event"}) // questions of the lobby become obsolete
        GameEvent::RegEvent(end, this, [this](const GameEvent::Args&) {
            if (dialogPage->Owner().IsActive()) dialogPage->OnClickCancelBtn();
        });
}
void UIDialogController::OnDestroy() { GameEvent::UnRegAllEvent(this); }
void UIDialogController::CloseIfShown(const std::string& content) {
    if (s_dialogs && s_dialogs->dialogPage->Asks(content)) s_dialogs->dialogPage->OnClickCancelBtn();
}
void UIDialogController::ShowTip(const std::string& key, float time) { dialogTip->ShowText(key, time); }
void UIDialogController::Show(const std::string& content, Call confirmCb, const std::string& okBtnKey, bool hideCancel,
                              const Args& args) {
    dialogPage->Show(content, okBtnKey, std::move(confirmCb), hideCancel, args);
}

// --- UITip

static engine::Ref<UITip> s_tip;
UITip& UITip::Instance() {
    const bool isNew = !s_tip;
    UITip& tip = OverlayOf(s_tip);
    if (isNew) tip.Owner().MoveToBack();
    return tip;
}
void UITip::OnAwake() {
    s_tip = this;
    CloseText();
}

void UITip::Show(engine::Text* line, float& left, const std::string& str, float time) {
    if (!line) return;
    line->text = str;
    SetShown(&line->Owner(), true);
    left = time;
}
void UITip::ShowTopText(const std::string& str, float time) {
    Show(topText.Get(), m_delayTopTime, str, time == 0 ? showTopTime : time);
}
void UITip::ShowMiddleText(const std::string& str, float time) {
    Show(middleText.Get(), m_delayMiddleTime, str, time == 0 ? showMiddleTime : time);
}
void UITip::ShowBottomText(const std::string& str, float time) {
    Show(bottomText.Get(), m_delayBottomTime, str, time == 0 ? showBottomTime : time);
}
void UITip::CloseText() {
    m_delayTopTime = m_delayMiddleTime = m_delayBottomTime = 0;
    for (const auto& line : {topText, middleText, bottomText})
        if (line) SetShown(&line->Owner(), false);
}
void UITip::OnFrame() {
    auto step = [](float& left, const engine::Ref<engine::Text>& line) {
        if (left <= 0) return;
        left = std::max(0.f, left - engine::Time::Delta());
        if (left == 0 && line) SetShown(&line->Owner(), false);
    };
    step(m_delayTopTime, topText);
    step(m_delayMiddleTime, middleText);
    step(m_delayBottomTime, bottomText);
}

} // namespace client
