#include "client/widgets/ui_message_controller.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/http_manager.h"
#include "client/net/network_utils.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/script/bind.h"

namespace client {

using engine::Object;

COMPONENT(UIMessageController, engine::Component, blackMaskNode, blackImgNode, messageBoxNode, questionBoxNode,
          warningBoxNode, costQuestionBoxNode, toastBoxNode, loadingNode, loading2Node, messageParent, toastParent,
          httpLoadingPriority, httpLoadingTimeout, socketLoadingPriority, socketLoadingTimeout, blackMaskMaxShowTime,
          CloseAll, CloseAllMessageBox, AddBlackMaskShowTimes, OnBlockNodeClick, LuaShowMessageBox, LuaShowQuestionBox,
          LuaShowCostQuestionBox, LuaShowToastBox)

static engine::Ref<UIMessageController> s_messageController;

UIMessageController& UIMessageController::Instance() {
    if (s_messageController) return *s_messageController;
    Object* node = ResManager::Instance().InstantiateSync(Path);
    if (!node) throw common::DataError("There are no message boxes.");
    node->SetParent(UIManager::Instance().Root("UILoading"));
    node->Rotation = glm::quat(1, 0, 0, 0);
    node->Scale = glm::vec3(1);
    s_messageController = node->Get<UIMessageController>();
    return *s_messageController;
}
void UIMessageController::OnAwake() {
    s_messageController = this;
    // Questions of the lobby can't be answered in a battle, and would block its controls.
    for (const char* end : {"OnMatchFound", "Lobby_Unloaded_Event"})
        GameEvent::RegEvent(end, this, [this](const GameEvent::Args&) { AnswerNo(); });
}
void UIMessageController::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    if (s_messageController == this) s_messageController = nullptr;
}

// --- Message boxes

// Returns a closed box of this kind, or creates a new one.
template <class Box>
static Box& FreeBox(std::vector<std::unique_ptr<Box>>& boxes, const Object& original, Object* parent) {
    for (const auto& box : boxes)
        if (!box->IsOpen() && box->Node && box->Node->Name == original.Name) return *box;
    return *boxes.emplace_back(std::make_unique<Box>(engine::Instantiate(original, parent)));
}
template <class Box>
static bool IsAnyOpen(const std::vector<std::unique_ptr<Box>>& boxes) {
    return std::ranges::any_of(boxes, [](const auto& box) { return box->IsOpen(); });
}
template <class Box>
static void Close(const std::vector<std::unique_ptr<Box>>& boxes) {
    for (size_t i = 0; i < boxes.size(); ++i) boxes[i]->Close();
}

void UIMessageController::ShowMessageBox(const MessageBoxOption& option) {
    FreeBox(m_messageBoxes, *messageBoxNode, messageParent.Get()).Show(option);
}
void UIMessageController::ShowQuestionBox(const MessageBoxOption& option) {
    const Object& original = *(option.Destroys ? warningBoxNode : questionBoxNode);
    FreeBox(m_questionBoxes, original, messageParent.Get()).Show(option);
}
void UIMessageController::ShowCostQuestionBox(const CostMessageBoxOption& option) {
    FreeBox(m_costQuestionBoxes, *costQuestionBoxNode, messageParent.Get()).Show(option);
}
void UIMessageController::ShowToastBox(const std::string& message, float duration,
                                       const std::vector<common::Value>& pars) {
    if (!m_toastBox || !m_toastBox->Node)
        m_toastBox = std::make_unique<ToastBox>(engine::Instantiate(*toastBoxNode, toastParent.Get()));
    m_toastBox->Show(message, duration, pars);
}

void UIMessageController::CloseAllMessageBox() { Close(m_messageBoxes); }
void UIMessageController::CloseAll() {
    Close(m_messageBoxes);
    Close(m_questionBoxes);
    Close(m_costQuestionBoxes);
    if (m_toastBox && m_toastBox->Node && m_toastBox->Node->IsActive()) m_toastBox->Close();
}
void UIMessageController::AnswerNo() {
    for (size_t i = 0; i < m_questionBoxes.size(); ++i) // callbacks may open other boxes
        if (m_questionBoxes[i]->IsOpen()) m_questionBoxes[i]->Cancel();
    for (size_t i = 0; i < m_costQuestionBoxes.size(); ++i)
        if (m_costQuestionBoxes[i]->IsOpen()) m_costQuestionBoxes[i]->Cancel();
}
void UIMessageController::OnBlockNodeClick() {
    for (size_t i = 0, count = m_messageBoxes.size(); i < count; ++i) // callbacks may open other boxes
        if (m_messageBoxes[i]->IsOpen()) m_messageBoxes[i]->OnCloseAction();
}

// --- Functions for scripts

static void Fill(MessageBoxOption& option, const std::string& message, const UIMessageController::Answer& callback,
                 const std::string& confirmText, const std::string& cancelText) {
    option.Message = message;
    if (!confirmText.empty()) option.ConfirmText = confirmText;
    if (!cancelText.empty()) option.CancelText = cancelText;
    if (!callback) return;
    option.ConfirmCb = [callback] { callback(true); };
    option.CancelCb = [callback] { callback(false); };
}
void UIMessageController::LuaShowMessageBox(const std::string& message, bool force, Answer callback,
                                            const std::string& confirmText, const std::string& cancelText) {
    MessageBoxOption option;
    Fill(option, message, callback, confirmText, cancelText);
    option.Force = force;
    ShowMessageBox(option);
}
void UIMessageController::LuaShowQuestionBox(const std::string& message, Answer callback,
                                             const std::string& confirmText, const std::string& cancelText) {
    LuaShowQuestionBox2(message, std::move(callback), confirmText, cancelText, {});
}
void UIMessageController::LuaShowQuestionBox2(const std::string& message, Answer callback,
                                              const std::string& confirmText, const std::string& cancelText,
                                              const std::vector<common::Value>& args) {
    MessageBoxOption option;
    Fill(option, message, callback, confirmText, cancelText);
    option.Args = args;
    ShowQuestionBox(option);
}
void UIMessageController::LuaShowCostQuestionBox(const std::string& message, const std::string& cost, Answer callback,
                                                 const std::string& costIcon, const std::string& confirmText,
                                                 const std::string& cancelText) {
    CostMessageBoxOption option;
    Fill(option, message, callback, confirmText, cancelText);
    option.Cost = cost;
    option.CostIcon = costIcon;
    ShowCostQuestionBox(option);
}
void UIMessageController::LuaShowToastBox(const std::string& message, float duration) {
    ShowToastBox(message, duration);
}
void UIMessageController::LuaShowToastBox2(const std::string& message, float duration,
                                           const std::vector<common::Value>& pars) {
    ShowToastBox(message, duration, pars);
}

// --- Input blocker and waiting indicators

void UIMessageController::AddBlackMaskShowTimes(int32_t times) {
    m_blackMaskShowTimes = std::max(m_blackMaskShowTimes + times, 0);
}

void UIMessageController::OnFrame() {
    const float seconds = engine::Time::Delta();
    m_blackMaskTimer = m_blackMaskShowTimes > 0 ? m_blackMaskTimer + seconds : 0;
    if (m_blackMaskTimer >= blackMaskMaxShowTime) {
        m_blackMaskTimer = 0;
        m_blackMaskShowTimes = 0;
    }
    SetShown(blackMaskNode, m_blackMaskShowTimes > 0);
    SetShown(blackImgNode, IsAnyOpen(m_messageBoxes) || IsAnyOpen(m_questionBoxes) || IsAnyOpen(m_costQuestionBoxes));

    const bool waitsForBackend = HttpManager::Instance().RequestCount() > 0;
    m_httpTimer = waitsForBackend ? m_httpTimer + seconds : 0;
    // Capped: responses are read once a frame, so a long frame isn't a sign of a slow network.
    m_socketTimer = NetworkUtils::RequestCounter > 0 ? m_socketTimer + std::min(seconds, 0.1f) : 0;
    SetShown(loadingNode, (m_httpTimer > httpLoadingPriority && m_httpTimer < httpLoadingTimeout) ||
                              (m_socketTimer > socketLoadingPriority && m_socketTimer < socketLoadingTimeout));
    SetShown(loading2Node, waitsForBackend);
}

// Manager.UI.messageBox in scripts.
static engine::Component* MessageBox(UIManager&) { return &UIMessageController::Instance(); }
SCRIPT_TYPE(UIManager).Property("messageBox", &MessageBox);

} // namespace client
