#pragma once
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"

// How long the poison circle waits and shrinks: a bar, the time, and a large number in the last seconds.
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

class AudioSourceInfo;

class UIPoisonCircleControl : public SimViewCallbacks {
  public:
    static inline Ref<UIPoisonCircleControl> Instance;
    static inline auto& ProgressTime = common::PerBattle<std::string>("00:00");

    Ref<Object> sliderNode; // all of the clock
    Ref<Object> fillNode, waitNode, shrinkNode;
    Ref<engine::Image> waitFillImg, shrinkFill1Img;
    float maxFillValue = 1;
    Ref<engine::Text> progressText;

    Ref<Object> timeNode; // the large number
    Ref<engine::Image> timeImg;
    Ref<engine::Text> timeText;
    Ref<AudioSourceInfo> timeAudio;
    Ref<engine::Animation> timeAn;
    std::vector<int32_t> timeAns; // the seconds at which it plays

    // What is said of it.
    Ref<Object> tipNode; // with the first circle
    Ref<Object> warnNode;
    Ref<AudioSourceInfo> warnAudio;
    Ref<engine::Animation> warnAn;
    Ref<Object> timeTipNode, sliderTipNode; // for beginners

    int32_t showTimer1 = 10, showTimer2 = 3; // seconds before it shrinks: number, warning
    int32_t showTimer3 = 10;                 // seconds that the first circle's tip shows

    void OnAwake() override { Instance = this; }
    void OnUpdateView(sim::Frame& frame) override;

  private:
    struct Stage { // ticks that are left of waiting, or of shrinking, and how many there were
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
