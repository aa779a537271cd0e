#pragma once
#include <functional>
#include <memory>
#include <string>

#include "client/framework/view.h"
#include "client/setup/update_manager.h"

namespace engine {
struct Slider;
struct Text;
} // namespace engine
namespace client {

// The first screen: shows the progress of the update, then enters the game.
class LaunchView : public UICsView {
  public:
    LaunchView(std::shared_ptr<HotUpdateResult> result, std::function<void()> onUpdateFinishAction);
    std::string AssetPath() const override;
    client::Priority Priority() const override { return client::Priority::LAUNCH; }
    client::ViewStyle ViewStyle() const override { return client::ViewStyle::FULL; }
    void OnExit() override;
    void OnUpdate() override;

    void SetProgress(float value); // visible only for values between 0 and 1
    static std::string ByteToMbOrKb(uint64_t byteSize);

  private:
    void CreateLaunchView();
    void ShowProgress();
    void ShowDownload();
    void EnterGame();
    void ShowStatus(const std::string& text);

    std::shared_ptr<HotUpdateResult> m_result; // null once the game is entered
    engine::Ref<engine::Slider> m_progSlider;
    engine::Ref<engine::Text> m_statusTip, m_progTxt;
    engine::Ref<engine::Object> m_launchViewObj;
    std::function<void()> m_onUpdateFinishAction;
};

} // namespace client
