#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"

// How long the poison circle waits and shrinks: a bar, the time, and a large number in the last seconds.
namespace engine {
struct Group;
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

class AudioSourceInfo;

class UIPoisonCircleControl : public SimViewCallbacks {
  public:
    static inline Ref<UIPoisonCircleControl> Instance;
    static inline auto& ProgressTime = common::PerBattle<std::string>("00:00");

    Ref<Object> tipNode; // with the first circle
    Ref<Object> waitNode, shrinkNode;
    Ref<engine::Image> waitFillImg, shrinkFill1Img;
    float maxFillValue = 1;
    Ref<Object> timeNode; // the large number
    Ref<engine::Image> timeImg;
    Ref<engine::Text> timeText;
    Ref<AudioSourceInfo> timeAudio;
    Ref<engine::Animation> timeAn;
    std::vector<int32_t> timeAns; // the seconds at which it plays
    Ref<Object> warnNode;
    Ref<AudioSourceInfo> warnAudio;
    Ref<engine::Animation> warnAn;
    Ref<Object> sliderNode, fillNode;
    Ref<engine::Text> progressText;
    Ref<Object> timeTipNode, sliderTipNode;  // for beginners
    Ref<engine::Group> said;                 // what is said, one line at a time; who has died hears it no more
    int32_t showTimer1 = 10, showTimer2 = 3; // seconds before it shrinks: number, warning
    int32_t showTimer3 = 10;                 // seconds that the first circle's tip shows
    float lessonsHeight = 136;               // a challenge's steps have the place above it

    void OnAwake() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnUpdateView(SimGame& game) override;

  private:
    void UpdateWaiting(int rest, int length);
    void UpdateTime(int rest);
    int m_lastNum = -1, m_lastSecond = -1;
    bool m_isTest = false;
    glm::vec2 m_place{0};
};

} // namespace client
