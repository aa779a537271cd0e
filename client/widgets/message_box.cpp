#include "client/widgets/message_box.h"

#include <algorithm>

#include "client/framework/ui_manager.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_text.h"
#include "engine/scene/routines.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object, engine::Which;

MessageBox::MessageBox(Object& node) : Node(&node) {
    m_msgText = node.GetBelow<DuvText>(Which::All); // the message comes before the buttons
    m_confirmText = Bind("ConfirmBtn", &MessageBox::OnConfirmBtnClick);
}

DuvText* MessageBox::Bind(const char* button, void (MessageBox::*click)()) {
    Object* found = Node->FindBelow(button);
    if (!found) return nullptr;
    if (auto* itself = found->GetBelow<engine::Button>(Which::All))
        itself->onClick.Handlers.Add([this, click] { (this->*click)(); }, this);
    return found->GetBelow<DuvText>(Which::All);
}

bool MessageBox::IsOpen() const { return Node && Node->IsActive(); }
void MessageBox::Open() {
    if (Node) Node->SetActive(true);
}
void MessageBox::Close() {
    if (Node) Node->SetActive(false);
}

void MessageBox::Show(const MessageBoxOption& option) {
    Open();
    m_messageBoxOption = option;
    if (m_msgText) m_msgText->SetTextKey(option.Message, option.Args);
    if (m_confirmText) m_confirmText->SetTextKey(option.ConfirmText.value_or("Common_Tips_Confirm"));
    ShowOption();
}

void MessageBox::CloseThen(std::function<void()> call) {
    DuvPanel::Disable(Node.Get(), [this, call = std::move(call)] {
        Close();
        if (call) call(); // may show this box again
    });
}
void MessageBox::OnConfirmBtnClick() { CloseThen(m_messageBoxOption.ConfirmCb); }
void MessageBox::Cancel() { CloseThen(m_messageBoxOption.CancelCb); }
void MessageBox::OnCloseAction() {
    if (!m_messageBoxOption.Force) Cancel();
}

QuestionMessageBox::QuestionMessageBox(Object& node) : MessageBox(node) {
    m_cancelText = Bind("CancelBtn", &MessageBox::Cancel);
}
void QuestionMessageBox::ShowOption() {
    if (!m_cancelText) return;
    const auto& text = m_messageBoxOption.CancelText; // the default text isn't updated when the language changes
    m_cancelText->SetTextKey(text ? *text : MultilingualAssetConfig::GetContentByKey("Common_Tips_Cancel"));
}

CostQuestionMessageBox::CostQuestionMessageBox(Object& node) : QuestionMessageBox(node) {
    if (Object* icon = node.FindBelow("CostIcon")) m_costIcon = icon->Get<engine::Image>();
    if (Object* text = node.FindBelow("CostText")) m_costText = text->Get<engine::Text>();
}
void CostQuestionMessageBox::Show(const CostMessageBoxOption& option) {
    MessageBox::Show(option);
    if (m_costIcon && !option.CostIcon.empty()) m_costIcon->sprite = option.CostIcon;
    if (m_costText) m_costText->text = option.Cost;
}

// --- Toasts

ToastBox::ToastBox(Object& node) : Node(&node) {
    m_bgImage = node.FindBelow("Image");
    if (Object* text = m_bgImage ? m_bgImage->FindBelow("Text") : nullptr) m_msgText = text->Get<DuvText>();
}

// Keeps the toast clear of active input fields: above the field, or below it if there is no room.
static void KeepClear(Object& note) {
    constexpr float Margin = 8;
    engine::SetLocalPosition(note, {0, 0});
    Object* screens = UIManager::Instance().MainUINode();
    if (!screens) return;
    const float top = engine::CornersOf(*screens)[2].y;
    for (const auto* field : screens->AllBelow<engine::InputField>()) {
        if (!field->IsLive()) continue;
        // Corners 0 and 2 are the lower left and the upper right one.
        const auto own = engine::CornersOf(note), its = engine::CornersOf(field->Owner());
        if (own[2].x < its[0].x || its[2].x < own[0].x || own[2].y < its[0].y || its[2].y < own[0].y) continue;
        const float up = its[2].y - own[0].y + Margin, down = its[0].y - own[2].y - Margin;
        const glm::vec2 shift(0, own[2].y + up < top ? up : down);
        engine::SetLocalPosition(note, engine::LocalPosition(note) + shift);
    }
}

void ToastBox::Show(const std::string& message, float duration, const std::vector<common::Value>& pars) {
    if (m_isLeaving) Hide(); // otherwise the new message would be hidden together with the old one
    Node->SetActive(true);
    if (m_msgText) {
        m_msgText->SetTextKey(message, pars);
        constexpr float NoLimit = 1e5f;
        const float widest = engine::Screen::Size().x * 0.8f;
        const float width = std::min(m_msgText->PreferredSize(NoLimit).x, widest); // longer messages wrap
        engine::SetWidth(m_msgText->Owner(), width);
        engine::SetWidth(*m_bgImage, width + BgOffset);
    }
    if (m_bgImage) KeepClear(*m_bgImage);
    if (m_closing) return; // keeps the remaining time of the previous message
    m_closing = true;
    const float seconds = float(int32_t(duration * 1000)) / 1000;
    engine::CallLater(*Node->Components()[0], seconds, [this, showing = m_showing] {
        if (m_closing && showing == m_showing) Close();
    });
}

void ToastBox::Close() {
    m_isLeaving = true;
    if (auto* controller = Node->Get<AnimationController>())
        controller->Disable([this] { Hide(); });
    else
        Hide();
}
void ToastBox::Hide() {
    m_closing = m_isLeaving = false;
    ++m_showing;
    Node->SetActive(false);
}

} // namespace client
