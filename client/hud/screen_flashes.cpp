#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/framework/content_ticks.h"
#include "client/framework/engine_object_extend.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"

namespace client {

using namespace engine;

// Full-screen flashes: when the player is hit, and colours that the simulation requests. The events are received while
// the display is hidden, too.
class ScreenFlashes : public Component {
  public:
    Ref<engine::Image> splashScreenImage;
    Ref<Object> causeHarmNode;
    float causeHarmDelayTime = 0.5f; // seconds that causeHarmNode shows after a hit

    void OnAwake() override;
    void OnDestroy() override { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
    void OnEnable() override;
    void OnFrame() override;

  private:
    void UpdateHarm();
    void UpdateSplash();

    float m_splashScreenTime = 0, m_splashScreenMaxTime = 0, m_splashScreenAlpha = 0;
    float m_causeHarmTime = 0;
};
COMPONENT(ScreenFlashes, Component, splashScreenImage, causeHarmNode, causeHarmDelayTime)

void ScreenFlashes::OnAwake() {
    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventCauseHarm>(this, [this](sim::EventCauseHarm& e) {
        if (e.Entity != CameraFollow::Self()) return;
        m_causeHarmTime = causeHarmDelayTime;
        SetShown(causeHarmNode, true);
    });
    Subscribe<sim::EventSplashScreen>(this, [this](sim::EventSplashScreen& e) {
        if (!CameraFollow::IsFollow(e.Entity)) return;
        m_splashScreenTime = m_splashScreenMaxTime = float(e.Duration) / ContentTicks;
        m_splashScreenAlpha = ToFloat(e.Alpha);
        splashScreenImage->color = engine::ToColor(glm::vec4(ToScene(e.Color), m_splashScreenAlpha));
    });
}
void ScreenFlashes::OnEnable() {
    m_causeHarmTime = 0;
    SetShown(causeHarmNode, false);
    m_splashScreenTime = m_splashScreenMaxTime = m_splashScreenAlpha = 0;
    SetShown(splashScreenImage, false);
}

void ScreenFlashes::OnFrame() {
    UpdateHarm();
    UpdateSplash();
}
void ScreenFlashes::UpdateHarm() {
    if (m_causeHarmTime > 0) m_causeHarmTime -= Time::Delta();
    SetShown(causeHarmNode, m_causeHarmTime > 0);
}
void ScreenFlashes::UpdateSplash() {
    if (m_splashScreenTime > 0) m_splashScreenTime -= Time::Delta();
    const bool isShown = m_splashScreenTime > 0;
    SetShown(splashScreenImage, isShown);
    if (isShown)
        splashScreenImage->color.A =
            uint8_t(std::clamp(m_splashScreenAlpha * m_splashScreenTime / m_splashScreenMaxTime, 0.f, 1.f) * 255);
}

} // namespace client
