#pragma once
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"

// The clock of the poison circle: a bar and the time until it shrinks or has shrunk, and a large number for the last
// seconds before it shrinks.
namespace engine {
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace sim {
struct PoisonCircle;
class Frame;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;

class UIPoisonCircleControl : public SimViewCallbacks {
  public:
    static inline Ref<UIPoisonCircleControl> Instance;
    static inline auto& ProgressTime = common::PerBattle<std::string>("00:00");

    Ref<Object> sliderNode; // the whole clock
    Ref<Object> fillNode, waitNode, shrinkNode;
    Ref<engine::Image> waitFillImg, shrinkFill1Img;
    float maxFillValue = 1;
    Ref<engine::Text> progressText;

    Ref<Object> timeNode; // the large number
    Ref<engine::Image> timeImg;
    Ref<engine::Text> timeText;
    Ref<AudioSourceInfo> timeAudio;
    Ref<engine::Animation> timeAn;
    std::vector<int32_t> timeAns; // remaining seconds at which timeAn plays

    // Tips and warnings.
    Ref<Object> tipNode; // shown with the first circle
    Ref<Object> warnNode;
    Ref<AudioSourceInfo> warnAudio;
    Ref<engine::Animation> warnAn;
    Ref<Object> timeTipNode, sliderTipNode; // tips for beginners

    int32_t showTimer1 = 10, showTimer2 = 3; // seconds before the circle shrinks: number, warning
    int32_t showTimer3 = 10;                 // seconds that the tip of the first circle shows

    void OnAwake() override { Instance = this; }
    void OnUpdateView(sim::Frame& frame) override;

  private:
    // The circle's current phase, waiting or shrinking: its duration and what is left of it, in ticks.
    struct Stage {
        int Left = 0, Whole = 0;
        bool IsWaiting = false;
    };
    static Stage StageOf(const sim::Frame& frame, const sim::PoisonCircle& circle);
    void ShowClock(Stage stage);
    void ShowSecond(int second);
    void ShowNumber(Stage stage);
    void ShowWarning(Stage stage);
    int m_lastNum = -1, m_lastSecond = -1;
};

} // namespace client
