#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/animation/curve.h"
#include "engine/scene/object.h"

namespace client {

class RAItem;

// A flying icon: moves out to a point on a circle, pauses, flies to the counter, pulses twice and flashes.
class RAView : public engine::Component {
  public:
    using Call = std::function<void()>;
    float scale1 = 1.5f, scale1Time = 0.3f; // the duration is in seconds; 0 skips the pulse
    engine::Curve scale1EaseType = engine::Curve::Linear(0, 0, 1, 1);
    float scale2 = 1.5f, scale2Time = 0.2f;
    engine::Curve scale2EaseType = engine::Curve::Linear(0, 0, 1, 1);
    float blastTime = 0.5f;
    engine::Ref<engine::Object> blastEff;

    void Play(RAItem& item, float radius, float scatterTime, float stopTime, float moveTime, glm::vec2 target,
              Call callback);
    void Hide();
    void OnDisable() override;

  private:
    void DoScatter(glm::vec2 point, float scatterTime, float stopTime, float moveTime, glm::vec2 target);
    void DoMove(glm::vec2 target, float moveTime);
    void DoScale1();
    void DoScale2();
    void DoBlast();
    void End();
    engine::Ref<RAItem> m_item;
    Call m_callback;
};

// The icons of one animation, copied from its first RAView, and the flicker effect at the counter.
// Times are in seconds.
class RAItem : public engine::Component {
  public:
    using ItemCallback = std::function<void(int32_t index, int32_t total)>;
    using Call = std::function<void()>;

    int32_t minNum = 2, maxNum = 10;                  // number of icons
    int32_t unitNum = 2;                              // value per icon
    float minCreateTime = 0.1f, maxCreateTime = 0.5f; // seconds between two icons
    float minRadius = 75, maxRadius = 100;
    float scatterTime = 1;
    engine::Curve scatterEaseType = engine::Curve::Linear(0, 0, 1, 1);
    bool isScatterScale = false; // icons start at size 0
    engine::Curve scatterScaleEaseType = engine::Curve::Linear(0, 0, 1, 1);
    float minStopTime = 1, maxStopTime = 2;
    float minMoveTime = 1, maxMoveTime = 2;
    engine::Curve moveEaseType = engine::Curve::Linear(0, 0, 1, 1);

    void Play(int32_t val, glm::vec3 point, ItemCallback itemCallback, Call endCallback);
    int32_t Num(int32_t value) const;
    void Init(int32_t num);
    void Callback(); // called for each icon that arrives
    void UpdateFlicker(bool show, bool isPlay);
    void Hide();
    RAView& baseView(); // throws KeyNotFoundError if there is none
    engine::Object* Flicker();

    void OnEnable() override;

  private:
    void StartView(size_t index); // then schedules the remaining ones
    engine::Ref<RAView> m_baseView;
    engine::Ref<engine::Object> m_flicker;
    bool m_withoutFlicker = false;
    std::vector<engine::Ref<RAView>> m_childList;
    ItemCallback m_itemCallback;
    Call m_endCallback;
    int32_t m_currIndex = 0, m_totalNum = 0;
    int32_t m_play = 0; // number of the current playback, which cancels the icons of earlier ones
    glm::vec2 m_target{0};
};

} // namespace client
