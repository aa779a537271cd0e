#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/animation/curve.h"
#include "engine/scene/object.h"

namespace client {

class RAItem;

// One flying icon: out to a point on a circle, a pause, on to the counter, two pulses, a flash.
class RAView : public engine::Component {
  public:
    using Call = std::function<void()>;
    float scale1 = 1.5f, scale1Time = 0.3f; // no time: left out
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

// The icons of one play, copies of its first RAView, and the flicker at the counter.
class RAItem : public engine::Component {
  public:
    using ItemCallback = std::function<void(int32_t index, int32_t total)>;
    using Call = std::function<void()>;

    int32_t minNum = 2, maxNum = 10;                  // icons
    int32_t unitNum = 2;                              // what one icon stands for
    float minCreateTime = 0.1f, maxCreateTime = 0.5f; // seconds between two of them
    float minRadius = 75, maxRadius = 100;
    float scatterTime = 1;
    engine::Curve scatterEaseType = engine::Curve::Linear(0, 0, 1, 1);
    bool isScatterScale = false; // they grow out of nothing
    engine::Curve scatterScaleEaseType = engine::Curve::Linear(0, 0, 1, 1);
    float minStopTime = 1, maxStopTime = 2;
    float minMoveTime = 1, maxMoveTime = 2;
    engine::Curve moveEaseType = engine::Curve::Linear(0, 0, 1, 1);

    void Play(int32_t val, glm::vec3 point, ItemCallback itemCallback, Call endCallback);
    int32_t Num(int32_t value) const;
    void Init(int32_t num);
    void Callback(); // one has arrived
    void UpdateFlicker(bool show, bool isPlay);
    void Hide();
    RAView& baseView(); // KeyNotFoundError: there is none
    engine::Object* Flicker();

    void OnEnable() override;

  private:
    void StartView(size_t index); // and the others after it
    engine::Ref<RAView> m_baseView;
    engine::Ref<engine::Object> m_flicker;
    bool m_withoutFlicker = false;
    std::vector<engine::Ref<RAView>> m_childList;
    ItemCallback m_itemCallback;
    Call m_endCallback;
    int32_t m_currIndex = 0, m_totalNum = 0;
    int32_t m_play = 0; // counts them: icons of an older one don't start any more
    glm::vec2 m_target{0};
};

} // namespace client
