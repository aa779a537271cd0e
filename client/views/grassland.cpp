#include "client/views/grassland.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/object_tools.h"
#include "client/tables/battle_asset_config.h"
#include "common/lifetimes.h"
#include "common/pools/object_pool.h"
#include "engine/reflect/register.h"
#include "engine/render/command_buffer.h"
#include "engine/scene/time.h"
#include "sim/match/interaction_system.h"
#include "sim/model/combat_state.h"
#include "sim/model/frame.h"
#include "sim/model/grassland.h"
#include "sim/tables/prototype_config.h"

namespace client {

using engine::Ref;

COMPONENT(GrasslandArea, engine::Component, id, isTemp, needChangeAlpha)
COMPONENT(EyeView, engine::Component, radius, showTime)
COMPONENT(SmokeGrassView, engine::Component)
COMPONENT(SmokeGrassControl, SimViewCallbacks, view)

// --- Tufts

static bool IsWithin(glm::vec3 a, glm::vec3 b, float radius) {
    const float x = a.x - b.x, z = a.z - b.z;
    return x * x + z * z <= radius * radius;
}

bool Grassland::CheckShowState(glm::vec3 place, const std::vector<Viewer>& list) {
    return std::ranges::none_of(list,
                                [&](const auto& player) { return IsWithin(player.Place, place, player.ViewRadius); }) &&
           std::ranges::none_of(EyeView::Views, [&](const auto& eye) {
               return eye && IsWithin(eye->Owner().WorldPosition(), place, eye->radius);
           });
}

void Grassland::UpdateState(const std::vector<Viewer>& list) {
    const bool shows = CheckShowState(Place, list);
    if (shows == IsShow) return;
    const BattleAssetConfig& table = BattleAssetConfig::Instance();
    StartAlpha = CurrAlpha;
    IsShow = shows;
    TargetAlpha = shows ? 1 : table.grasslandAlpha;
    TempTime = 0;
    TotalTime = table.grasslandTime > 0 ? table.grasslandTime : 1;
}

void Grassland::Fade(float seconds) {
    if (TempTime > TotalTime) return;
    TempTime += seconds;
    CurrAlpha = StartAlpha + std::min(1.f, TempTime / TotalTime) * (TargetAlpha - StartAlpha);
    Drawn->Base.A = uint8_t(CurrAlpha * 255 + 0.5f);
}

// --- Areas

static std::vector<Ref<GrasslandArea>> s_areas;

void GrasslandArea::SetTufts(std::vector<engine::InstanceData*> tufts) {
    Grasslands.clear();
    glm::vec3 low(1e9f), high(-1e9f);
    for (engine::InstanceData* tuft : tufts) {
        const glm::vec3 place = tuft->Apply(glm::vec3(0));
        Grasslands.push_back({tuft, place});
        low = glm::min(low, place);
        high = glm::max(high, place);
    }
    m_center = (low + high) / 2.f;
    m_radius = Grasslands.empty() ? 0 : glm::length(high - low) / 2;
}
void GrasslandArea::OnEnable() { s_areas.emplace_back(this); }
void GrasslandArea::OnDisable() {
    std::erase_if(s_areas, [this](const auto& area) { return !area || area == this; });
}

// Team members on the screen. Dead ones don't count, except for the followed one.
static std::vector<Viewer> ViewersOf(const std::vector<lockstep::EntityHandle>& team) {
    std::vector<Viewer> viewers;
    for (lockstep::EntityHandle entity : team) {
        const RoomData* data = RoomData::GetData(entity);
        if (!data || !data->InCamera) continue;
        if (data->State == sim::CombatState::Death && !CameraFollow::IsFollow(entity)) continue;
        viewers.push_back({ToScene(data->Point), ToFloat(data->ViewRadius)});
    }
    return viewers;
}

// Updates single tufts only in areas that are close to a team member, or still transparent.
void GrasslandArea::UpdateGrasslands(const std::vector<lockstep::EntityHandle>& team) {
    const std::vector<Viewer> players = ViewersOf(team);
    for (const Ref<GrasslandArea>& area : s_areas) {
        if (!area || !area->needChangeAlpha) continue;
        auto isNear = [&](glm::vec3 at, float radius) { return IsWithin(at, area->m_center, radius + area->m_radius); };
        const bool isSeen =
            std::ranges::any_of(players, [&](const auto& player) { return isNear(player.Place, player.ViewRadius); }) ||
            std::ranges::any_of(EyeView::Views, [&](const auto& eye) {
                return eye && isNear(eye->Owner().WorldPosition(), eye->radius);
            });
        if (!isSeen && !area->m_isFading) continue;
        for (Grassland& tuft : area->Grasslands) tuft.UpdateState(players);
        area->m_isFading = true;
    }
}

void GrasslandArea::OnLateFrame() {
    if (isTemp) {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const bool isShown = frame && sim::InteractionSystem::ShowGrassland(*frame, id);
        if (isShown != m_isShown)
            for (Grassland& tuft : Grasslands) tuft.Drawn->Base.A = isShown ? uint8_t(tuft.CurrAlpha * 255) : 0;
        m_isShown = isShown;
        if (!isShown) return;
    }
    if (!m_isFading) return;
    m_isFading = false;
    for (Grassland& tuft : Grasslands) {
        tuft.Fade(engine::Time::Delta());
        m_isFading = m_isFading || tuft.TempTime <= tuft.TotalTime || !tuft.IsShow;
    }
}

[[maybe_unused]] static const common::Connection s_grassSeen =
    Sight::OnTeamSeen.Add([](sim::Frame&, const auto& team) { GrasslandArea::UpdateGrasslands(team); });

std::vector<Ref<EyeView>> EyeView::Views;
void EyeView::OnEnable() {
    m_showTime = showTime;
    Views.emplace_back(this);
}
void EyeView::OnDisable() {
    m_showTime = 0;
    std::erase_if(Views, [this](const auto& eye) { return !eye || eye == this; });
}
void EyeView::OnFrame() {
    if (m_showTime > 0 && (m_showTime -= engine::Time::Delta()) <= 0) Owner().SetActive(false);
}

// --- Smoke

static Ref<SmokeGrassControl> s_grassControl;
static auto& s_grassPools =
    common::PerGame<std::map<int32_t, std::unique_ptr<common::ObjectPool<Ref<SmokeGrassView>>>>>(); // by the smoke's id
static auto& s_grassViews = common::PerGame<std::map<int32_t, Ref<SmokeGrassView>>>(); // by the grassland's id

void SmokeGrassControl::Show() {
    if (!s_grassControl) ObjectTools::AddGameObject(Path, nullptr, true);
    if (s_grassControl) s_grassControl->Owner().SetActive(true);
}
void SmokeGrassControl::Hide() {
    if (s_grassControl) s_grassControl->Owner().SetActive(false);
}
void SmokeGrassControl::OnAwake() {
    s_grassControl = this;
    s_grassPools.clear();
    s_grassViews.clear();
}
void SmokeGrassControl::OnEnable() {
    for (auto& [id, smoke] : std::map(s_grassViews))
        if (smoke) smoke->Recycle();
    s_grassViews.clear();
    SimViewCallbacks::OnEnable();
}

void SmokeGrassControl::OnUpdateView(sim::Frame& frame) {
    constexpr int MaxPooled = 32;
    const auto grasslands = frame.Resolve(frame.Global()->TempGrasslandDict);
    for (auto&& [id, smoke] : frame.Resolve(frame.Global()->SmokeGrassDict)) {
        if (s_grassViews.contains(id) || sim::InteractionSystem::IsTempGrasslandInvalid(frame, grasslands, id))
            continue;
        auto& pool = s_grassPools[smoke.SmokeID];
        if (!pool)
            pool = std::make_unique<common::ObjectPool<Ref<SmokeGrassView>>>(MaxPooled, [] {
                return Ref<SmokeGrassView>(
                    engine::Instantiate(s_grassControl->view->Owner(), &s_grassControl->Owner()).Get<SmokeGrassView>());
            });
        Ref<SmokeGrassView> cloud = pool->Get();
        if (!cloud) continue;
        cloud->InitView(smoke);
        s_grassViews[id] = cloud;
    }
}

void SmokeGrassView::InitView(const sim::SmokeGrass& smoke) {
    m_grassId = smoke.GrasslandID;
    m_smokeId = smoke.SmokeID;
    const glm::vec3 at = ToScene(smoke.Pos);
    Owner().Position = {at.x, ToFloat(sim::PrototypeConfig::GetModelLimitY()), at.z};
    Owner().Scale = glm::vec3(ToFloat(smoke.Radius)); // the template has a radius of 1 unit
    Owner().SetActive(true);
}
void SmokeGrassView::OnFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (frame && sim::InteractionSystem::IsTempGrasslandInvalid(
                     *frame, frame->Resolve(frame->Global()->TempGrasslandDict), m_grassId))
        Recycle();
}
void SmokeGrassView::Recycle() {
    Owner().SetActive(false);
    s_grassViews.erase(m_grassId);
    if (const auto pool = s_grassPools.find(m_smokeId); pool != s_grassPools.end())
        pool->second->Recycle(Ref<SmokeGrassView>(this));
}

} // namespace client
