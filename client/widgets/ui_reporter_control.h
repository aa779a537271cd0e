#pragma once
#include <functional>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// A button for testers that shows the log on the screen.
class UIReporterControl : public engine::Component {
  public:
    static inline std::function<bool()> IsTest; // reads the test switch of the settings; unset: off

    engine::Ref<engine::Object> showNode;     // the button
    engine::Ref<engine::Object> reporterNode; // the log
    engine::Ref<engine::Text> btnText;

    void OnReporterTestEvent();
    void ShowLogBtn(); // hides the log
    void HideLogBtn();
    void OnClick(); // toggles the log

    void OnAwake() override;
    void OnEnable() override { OnReporterTestEvent(); }
    void OnDestroy() override;

  private:
    void SetShown(bool isShown);
};

} // namespace client
