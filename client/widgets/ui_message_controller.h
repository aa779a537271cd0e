#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "client/widgets/message_box.h"

namespace client {

// Message boxes, questions and toasts on top of all other panels, and the indicators for pending server requests.
//     UIMessageController::Instance().ShowQuestionBox({.Message = "Leave?", .ConfirmCb = [] { Leave(); }});
class UIMessageController : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Common/MessageBoxNode.prefab";
    static UIMessageController& Instance(); // created on first use

    void ShowMessageBox(const MessageBoxOption& option); // with one button
    void ShowQuestionBox(const MessageBoxOption& option);
    void ShowCostQuestionBox(const CostMessageBoxOption& option);
    void ShowToastBox(const std::string& message, float duration, const std::vector<common::Value>& pars = {});
    void CloseAll();                           // without callbacks
    void CloseAllMessageBox();                 // only boxes with one button
    void AnswerNo();                           // cancels all open questions
    void AddBlackMaskShowTimes(int32_t times); // changes a counter; while it is above 0, all input is blocked
    void OnBlockNodeClick();                   // a press outside the boxes

    // For scripts. The callback receives true if the player confirmed. Empty button texts mean the default ones.
    using Answer = std::function<void(bool)>;
    void LuaShowMessageBox(const std::string& message, bool force, Answer callback, const std::string& confirmText,
                           const std::string& cancelText);
    void LuaShowQuestionBox(const std::string& message, Answer callback, const std::string& confirmText,
                            const std::string& cancelText);
    void LuaShowQuestionBox2(const std::string& message, Answer callback, const std::string& confirmText,
                             const std::string& cancelText, const std::vector<common::Value>& args);
    void LuaShowCostQuestionBox(const std::string& message, const std::string& cost, Answer callback,
                                const std::string& costIcon, const std::string& confirmText,
                                const std::string& cancelText);
    void LuaShowToastBox(const std::string& message, float duration);
    void LuaShowToastBox2(const std::string& message, float duration, const std::vector<common::Value>& pars);

    // Stored fields.
    engine::Ref<engine::Object> blackMaskNode, blackImgNode;
    engine::Ref<engine::Object> messageBoxNode, questionBoxNode, warningBoxNode, costQuestionBoxNode,
        toastBoxNode; // templates to instantiate
    engine::Ref<engine::Object> loadingNode, loading2Node, messageParent, toastParent;
    // Range of waiting time in seconds during which the indicator is visible.
    float httpLoadingPriority = 0.8f, httpLoadingTimeout = 60;
    float socketLoadingPriority = 0.3f, socketLoadingTimeout = 10;
    float blackMaskMaxShowTime = 8; // seconds after which blocked input is released in any case

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    std::vector<std::unique_ptr<MessageBox>> m_messageBoxes;
    std::vector<std::unique_ptr<QuestionMessageBox>> m_questionBoxes;
    std::vector<std::unique_ptr<CostQuestionMessageBox>> m_costQuestionBoxes;
    std::unique_ptr<ToastBox> m_toastBox;
    float m_httpTimer = 0, m_socketTimer = 0, m_blackMaskTimer = 0;
    int32_t m_blackMaskShowTimes = 0;
};

} // namespace client
