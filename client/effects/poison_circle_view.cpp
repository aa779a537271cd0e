#include "client/effects/poison_circle_view.h"

#include <algorithm>
#include <glm/common.hpp>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/toon_render_feature.h"
#include "client/framework/game_setting.h"
#include "client/framework/res_manager.h"
#include "engine/reflect/register.h"
#include "engine/scene/random.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "lockstep/session/session.h"
#include "lockstep/session/sim_game.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/poison_circle_config.h"

namespace client {

COMPONENT(PoisonCircleView, SimViewCallbacks)

void PoisonCircleView::OnEnable() {
    SimViewCallbacks::OnEnable();
    Reset();
}
void PoisonCircleView::OnDisable() {
    SimViewCallbacks::OnDisable();
    Reset();
}
void PoisonCircleView::OnGameDestroyed(SimGame&) { Reset(); }
void PoisonCircleView::Reset() {
    m_tick = -1;
    Position = glm::vec4(0);
    if (std::exchange(m_hasFov, false)) GraphicsController::Instance().SetEnableFov(false);
}

// Polled instead of using an event, which players who join late would miss.
void PoisonCircleView::SwitchFov(sim::Frame& frame) {
    const bool wants = sim::ParamUtils::GetNodeValue(&frame, frame.Global()->PoisonCircleEntity, FovControlKey) >= 1;
    if (wants == m_hasFov) return;
    GraphicsController::Instance().SetEnableFov(m_hasFov = wants);
}

void PoisonCircleView::OnUpdateView(sim::Frame& frame) {
    SwitchFov(frame);
    const lockstep::EntityHandle entity = frame.Global()->PoisonCircleEntity;
    const auto* circle = frame.TryGet<sim::PoisonCircle>(entity);
    const auto* pose = frame.TryGet<lockstep::Pose3D>(entity);
    if (!circle || !pose || std::exchange(m_tick, frame.Number()) == frame.Number()) return;
    const bool hasBegun = circle->CreateTime != 0; // until then no player is outside the circle
    const auto radius = hasBegun ? circle->CurrRadius : sim::PoisonCircleConfig::GetFirstCircleRadius();
    m_to = glm::vec4(ToScene(pose->Position), ToFloat(radius));
    m_from = Position.w > 0 ? Position : m_to;
    m_sinceTick = 0;
}

void PoisonCircleView::Glide() {
    if (m_tick < 0) return;
    m_sinceTick = std::min(1.f, m_sinceTick + engine::Time::Delta() * float(GameSetting::UpdateFPS()));
    Position = glm::mix(m_from, m_to, m_sinceTick);
}

void PoisonCircleView::OnStart() {
    const engine::Object* original = ResManager::Instance().LoadAssetSync<engine::Object>(LightingPath, this);
    if (!original) return;
    m_LightingInfos.resize(size_t(std::max(ToonRenderFeature::S_DamageCircleSetting.LightingCount, 0)));
    for (LightingInfo& each : m_LightingInfos) {
        each.Linght = &engine::Instantiate(*original, &Owner());
        each.Linght->SetActive(false);
    }
}
void PoisonCircleView::OnDestroy() { ResManager::Instance().ReleaseAsset(this); }

void PoisonCircleView::OnFrame() {
    Glide();
    for (LightingInfo& each : m_LightingInfos)
        if (each.LiveTime > 0 && (each.LiveTime -= engine::Time::Delta()) <= 0) each.Linght->SetActive(false);
    if ((m_nextStrike -= engine::Time::Delta()) <= 0) Strike();
}

// Lets lightning strike the ring near the player, where they can see it.
void PoisonCircleView::Strike() {
    constexpr float Near = 16, Aside = 9;
    const DamageCircleSetting& setting = ToonRenderFeature::S_DamageCircleSetting;
    m_nextStrike = engine::Random::Range(0.3f, 1.1f);
    if (Position.w <= 0 || !CameraFollow::Instance) return;
    const glm::vec3 centre(Position), player = CameraFollow::Instance->PlayerPosition();
    const glm::vec2 offset(player.x - centre.x, player.z - centre.z);
    if (std::abs(glm::length(offset) - Position.w) > Near) return;
    const auto free = std::ranges::find_if(m_LightingInfos, [](auto& each) { return each.LiveTime <= 0; });
    if (free == m_LightingInfos.end()) return;
    const float angle =
        std::atan2(offset.y, offset.x) + engine::Random::Range(-Aside, Aside) / std::max(Position.w, 1.f);
    free->Linght->Position = centre + glm::vec3(std::cos(angle), 0, std::sin(angle)) * Position.w;
    free->Linght->Scale = setting.LightingSize * engine::Random::Range(setting.ScaleRange.x, setting.ScaleRange.y);
    free->LiveTime = setting.LightingLiveTime;
    free->Linght->SetActive(true);
}

} // namespace client
