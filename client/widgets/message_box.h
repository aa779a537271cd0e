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

struct MessageBoxOption { // all texts are keys, or stand for themselves
    std::string Message;
    bool Force = false;    // a press beside the box doesn't close it
    bool Destroys = false; // of a question: what can't be undone, so the way back is lit
    std::vector<common::Value> Args = {};
    std::optional<std::string> ConfirmText = {};
    std::function<void()> ConfirmCb = {}; // when the box has closed
    std::optional<std::string> CancelText = {};
    std::function<void()> CancelCb = {};
};
struct CostMessageBoxOption : MessageBoxOption {
    std::string Cost;     // as it stands
    std::string CostIcon; // a sprite; empty: the one that the box showed last
};

// The boxes that UIMessageController makes. Each is used again once it has closed.
class MessageBox {
  public:
    explicit MessageBox(engine::Object& node);
    virtual ~MessageBox() = default;
    const engine::Ref<engine::Object> Node;

    bool IsOpen() const;
    void Open();
    void Close(); // at once, and nobody is told
    void Show(const MessageBoxOption& option);
    void OnConfirmBtnClick();
    void Cancel();
    void OnCloseAction(); // a press beside it

  protected:
    DuvText* Bind(const char* button, void (MessageBox::*click)()); // its label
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

// A short note that goes by itself.
class ToastBox {
  public:
    explicit ToastBox(engine::Object& node);
    const engine::Ref<engine::Object> Node;

    void Show(const std::string& message, float duration, const std::vector<common::Value>& pars);
    void Close();

  private:
    static constexpr float BgOffset = 50; // the background is that much wider than the text
    engine::Ref<DuvText> m_msgText;
    engine::Ref<engine::Object> m_bgImage;
    void Hide();
    bool m_closing = false;   // its time runs
    bool m_isLeaving = false; // its time is up
    int m_showing = 0;        // counts them: an older one's time doesn't end a newer one
};

} // namespace client
