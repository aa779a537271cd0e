#pragma once
#include <functional>
#include <string>
#include <vector>

#include "common/value.h"
#include "engine/animation/animation.h"
#include "engine/scene/object.h"

namespace client {

class DuvText;

// A question with one or two buttons. Showing another one replaces it.
class UIDialog : public engine::Component {
  public:
    engine::Ref<engine::Object> cancelNode;
    engine::Ref<DuvText> okText, contentText;

    void Show(const std::string& content, const std::string& okBtnKey, std::function<void()> confirmCb, bool hideCancel,
              const std::vector<common::Value>& args = {});
    void OnClickOkBtn(); // the callback runs after the dialog has closed
    void OnClickCancelBtn();
    bool Asks(const std::string& content) const;

  private:
    void CloseThen(std::function<void()> call);
    void FinishClosing();
    std::function<void()> m_confirmCb, m_closing; // m_closing: called once the closing animation has ended
};

// A floating message.
class UIDialogTipTextItem : public engine::Component {
  public:
    engine::Ref<DuvText> text;
    engine::Ref<engine::Object> bgRect;
    engine::Ref<engine::Animation> an;
    engine::Asset<engine::AnimationClip> inClip, outClip; // outClip must end with the event RemoveThis

    void ShowText(const std::string& key, float delayTime);
    void RemoveThis();
    void OnLateFrame() override;

  private:
    float m_delayTime = -1;
};

class UIDialogTip : public engine::Component {
  public:
    engine::Ref<UIDialogTipTextItem> item; // template to instantiate
    float delayTime = 3;
    void ShowText(const std::string& key, float time); // time 0: delayTime
};

// Dialogs and floating messages.
//     UIDialogController::Instance().ShowDialog("Settings_Logout", [] { Logout(); });
class UIDialogController : public engine::Component {
  public:
    using Call = std::function<void()>;
    using Args = std::vector<common::Value>;
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/DialogNode.prefab";
    static constexpr const char* Confirm = "Common_Tips_Confirm";
    static UIDialogController& Instance();                // created on first use; survives scene changes
    static void CloseIfShown(const std::string& content); // the question `content`

    engine::Ref<UIDialogTip> dialogTip;
    engine::Ref<UIDialog> dialogPage;

    void ShowTip(const std::string& key, float time = 0);
    void ShowDialog(const std::string& content, Call confirmCb = {}) { Show(content, std::move(confirmCb)); }
    void ShowDialog(const std::string& content, Call confirmCb, const char* okBtnKey) {
        Show(content, std::move(confirmCb), okBtnKey);
    }
    void ShowDialog(const std::string& content, Call confirmCb, const std::string& okBtnKey) {
        Show(content, std::move(confirmCb), okBtnKey);
    }
    void ShowDialog(const std::string& content, Call confirmCb, bool hideCancel, const Args& args = {}) {
        Show(content, std::move(confirmCb), Confirm, hideCancel, args);
    }
    void ShowDialog(const std::string& content, bool hideCancel) { Show(content, {}, Confirm, hideCancel); }
    void ShowDialog(const std::string& content, Call confirmCb, const std::string& okBtnKey, bool hideCancel,
                    const Args& args) {
        Show(content, std::move(confirmCb), okBtnKey, hideCancel, args);
    }

    void OnAwake() override;
    void OnDestroy() override;

  private:
    void Show(const std::string& content, Call confirmCb, const std::string& okBtnKey = Confirm,
              bool hideCancel = false, const Args& args = {});
};

} // namespace client
