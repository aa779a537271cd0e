#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "client/widgets/message_box.h"

namespace client {

// Questions, errors and short notes in front of everything else, and what shows that a server is being waited for.
//     UIMessageController::Instance().ShowQuestionBox({.Message = "Leave?", .ConfirmCb = [] { Leave(); }});
class UIMessageController : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Common/MessageBoxNode.prefab";
    static UIMessageController& Instance(); // made at first need

    void ShowMessageBox(const MessageBoxOption& option); // one button
    void ShowQuestionBox(const MessageBoxOption& option);
    void ShowCostQuestionBox(const CostMessageBoxOption& option);
    void ShowToastBox(const std::string& message, float duration, const std::vector<common::Value>& pars = {});
    void CloseAll();                           // without any callback
    void CloseAllMessageBox();                 // those with one button
    void AnswerNo();                           // to all questions that stand
    void AddBlackMaskShowTimes(int32_t times); // while it is above 0, nothing can be pressed
    void OnBlockNodeClick();                   // a press beside the boxes

    // For scripts: the callback is told whether the player confirmed. Empty button texts: the usual ones.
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

    // Stored.
    engine::Ref<engine::Object> blackMaskNode, blackImgNode;
    engine::Ref<engine::Object> messageBoxNode, questionBoxNode, warningBoxNode, costQuestionBoxNode,
        toastBoxNode; // to be copied
    engine::Ref<engine::Object> loadingNode, loading2Node, messageParent, toastParent;
    float httpLoadingPriority = 0.8f, httpLoadingTimeout = 60; // seconds from which and until which waiting shows
    float socketLoadingPriority = 0.3f, socketLoadingTimeout = 10;
    float blackMaskMaxShowTime = 8;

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
