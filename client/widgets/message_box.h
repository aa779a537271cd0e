#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "common/value.h"
#include "engine/scene/object.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class AnimationController;
class DuvText;

struct MessageBoxOption { // text fields hold translation keys, or plain text
    std::string Message;
    bool Force = false;    // true: only a button closes the box, not a press outside
    bool Destroys = false; // for questions about irreversible actions: highlights the cancel button
    std::vector<common::Value> Args = {};
    std::optional<std::string> ConfirmText = {};
    std::function<void()> ConfirmCb = {}; // called after the box has closed
    std::optional<std::string> CancelText = {};
    std::function<void()> CancelCb = {};
};
struct CostMessageBoxOption : MessageBoxOption {
    std::string Cost;     // plain text
    std::string CostIcon; // a sprite; empty: keeps the previous one
};

// Message boxes created by UIMessageController. Each is reused after it has closed.
class MessageBox {
  public:
    explicit MessageBox(engine::Object& node);
    virtual ~MessageBox() = default;
    const engine::Ref<engine::Object> Node;

    bool IsOpen() const;
    void Open();
    void Close(); // at once, without callbacks
    void Show(const MessageBoxOption& option);
    void OnConfirmBtnClick();
    void Cancel();
    void OnCloseAction(); // called by a press outside the box

  protected:
    DuvText* Bind(const char* button, void (MessageBox::*click)()); // returns the button's label
    virtual void ShowOption() {}
    MessageBoxOption m_messageBoxOption;

  private:
    void CloseThen(std::function<void()> call);
    engine::Ref<DuvText> m_msgText, m_confirmText;
};

class QuestionMessageBox : public MessageBox {
  public:
    explicit QuestionMessageBox(engine::Object& node);

  protected:
    void ShowOption() override;

  private:
    engine::Ref<DuvText> m_cancelText;
};

class CostQuestionMessageBox : public QuestionMessageBox {
  public:
    explicit CostQuestionMessageBox(engine::Object& node);
    void Show(const CostMessageBoxOption& option);

  private:
    engine::Ref<engine::Image> m_costIcon;
    engine::Ref<engine::Text> m_costText;
};

// A short message that disappears automatically.
class ToastBox {
  public:
    explicit ToastBox(engine::Object& node);
    const engine::Ref<engine::Object> Node;

    void Show(const std::string& message, float duration, const std::vector<common::Value>& pars);
    void Close();

  private:
    static constexpr float BgOffset = 50; // width of the background beyond the text
    engine::Ref<DuvText> m_msgText;
    engine::Ref<engine::Object> m_bgImage;
    void Hide();
    bool m_closing = false;   // waiting for its time to run out
    bool m_isLeaving = false; // playing the closing animation
    int m_showing = 0;        // number of the current message, which cancels the timers of earlier ones
};

} // namespace client
