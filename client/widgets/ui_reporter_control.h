#pragma once
#include <functional>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// The button that opens the log on the screen, for testers.
class UIReporterControl : public engine::Component {
  public:
    static inline std::function<bool()> IsTest; // the settings' test switch; none: off

    engine::Ref<engine::Object> showNode;     // the button
    engine::Ref<engine::Object> reporterNode; // the log
    engine::Ref<engine::Text> btnText;

    void OnReporterTestEvent();
    void ShowLogBtn(); // the log is hidden
    void HideLogBtn();
    void OnClick(); // the other one

    void OnAwake() override;
    void OnEnable() override { OnReporterTestEvent(); }
    void OnDestroy() override;

  private:
    void SetShown(bool isShown);
};

} // namespace client
