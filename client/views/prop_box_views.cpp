// Views of loot boxes.
#include <algorithm>
#include <unordered_map>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_fov.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/effects/audio_manager.h"
#include "client/effects/particle_controller.h"
#include "client/framework/animation_extend.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_signal_control.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/prop_views.h"
#include "common/lifetimes.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using engine::Object, engine::Ref;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(PropBoxView, engine::Component, offset)
COMPONENT(PropBoxControl, SimViewCallbacks, onlyShowInCameraPropModel, viewItem)
COMPONENT(PropBoxEffect, engine::Component, Animation, CreatClipName, IdleClipName, OpenClipName, ActiveClipName,
          CreateEffect, OpenEffect, ActiveOnceEffect, ActiveEffect, CreateAudio, OpenAudio, ActiveAudio, tipArrowNode)

COMPONENT(PropBoxProgress, engine::Component, Render)

enum BoxState : int32_t { Created = -1, Closed = 0, Opening = 1, Opened = 2 };

// --- Animations, effects and sounds

static void Start(const Ref<ParticleController>& effect) {
    if (effect) effect->StartPlayingParticle();
}
static void Stop(const Ref<ParticleController>& effect) {
    if (effect) effect->DisableParticle();
}
static void PlayHere(const Ref<AudioSourceInfo>& sound) {
    if (sound) AudioManager::Instance().PlaySound(*sound);
}
float PropBoxEffect::LengthOf(const std::string& clip) const {
    const engine::ClipState* state = Animation && !clip.empty() ? Animation->State(clip) : nullptr;
    return state ? state->Length() : -1;
}
void PropBoxEffect::Hold(const std::string& clip, float time) {
    if (LengthOf(clip) >= 0) AnimationExtend::GotoAndStop(*Animation, clip, time);
}
void PropBoxEffect::Run(const std::string& clip, float time) {
    if (LengthOf(clip) >= 0) AnimationExtend::GotoAndPlay(*Animation, clip, time);
}

void PropBoxEffect::OnStart() { Hold(CreatClipName, 0); }
void PropBoxEffect::PlayCreateAction(float time) {
    Run(CreatClipName, time);
    Start(CreateEffect);
    PlayHere(CreateAudio);
}
void PropBoxEffect::PlayCloseAction() {
    if (!IdleClipName.empty())
        Run(IdleClipName, 0);
    else
        Hold(CreatClipName, LengthOf(CreatClipName));
}
void PropBoxEffect::PlayOpenAction() {
    Run(OpenClipName, 0);
    Start(OpenEffect);
    PlayHere(OpenAudio);
}
void PropBoxEffect::PlayActiveOnceAction() { Start(ActiveOnceEffect); }
void PropBoxEffect::PlayActiveAction(bool alreadyActive) {
    Hold(OpenClipName, LengthOf(OpenClipName));
    if (alreadyActive) return Hold(ActiveClipName, LengthOf(ActiveClipName));
    Run(ActiveClipName, 0);
    Start(ActiveEffect);
    PlayHere(ActiveAudio);
}
void PropBoxEffect::PlayEmptyAction(int32_t count) {
    if (LengthOf(ActiveClipName) >= 0)
        Hold(ActiveClipName, LengthOf(ActiveClipName));
    else if (count < 1)
        Hold(OpenClipName, LengthOf(OpenClipName));
    Stop(ActiveEffect);
}
void PropBoxEffect::OnDisable() {
    for (const auto& effect : {CreateEffect, OpenEffect, ActiveEffect}) Stop(effect);
    Run(CreatClipName, 0);
    Hold(OpenClipName, 0);
    Hold(ActiveClipName, 0);
}
void PropBoxEffect::OnFrame() {
    const bool isPointedAt = m_instId != 0 && m_instId == UISignalControl::BoxInstId; // by an arrow of the HUD
    if (tipArrowNode && tipArrowNode->IsActive() != isPointedAt) tipArrowNode->SetActive(isPointedAt);
}

void PropBoxProgress::SetRatio(float ratio) {
    static const engine::PropertyId id = engine::Property("_Ratio");
    if (Render && Render->SharedMaterial().HasProperty(id)) Render->OwnMaterial().Values.Set(id, ratio);
}

// --- One loot box

static auto& s_boxViews = common::PerGame<std::vector<Ref<PropBoxView>>>();

void PropBoxView::OnEnable() {
    if (m_state >= 0) m_state = -2;
    m_count = -1;
    s_boxViews.emplace_back(this);
    Subscribe<sim::EventOnBoxOpen>(this, [this](auto& event) {
        if (event.InstId == instId && m_boxEffect) m_boxEffect->PlayActiveOnceAction();
    });
}
void PropBoxView::OnDisable() {
    if (m_state >= 0) m_state = -2;
    m_count = -1;
    UIPropBoxInfo::RecycleInfo(m_uiInfo);
    SetFactor(-1, nullptr);
    std::erase_if(s_boxViews, [this](const auto& view) { return !view || view == this; });
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}

static glm::vec3 PlaceOf(const sim::PropBox& box) {
    return {ToFloat(box.Vector2.X), ToFloat(sim::PrototypeConfig::GetModelLimitY()), ToFloat(box.Vector2.Y)};
}
static int32_t SkinOf(const sim::PropBox& box) { return box.SkinId ? box.SkinId : box.Id; }

void PropBoxView::InitView(const sim::PropBox& box) {
    Owner().SetActive(true);
    instId = box.InstId;
    propNodeId = box.PropNodeId;
    Owner().Position = PlaceOf(box);
    if (SkinOf(box) != SkinId) {
        SkinId = SkinOf(box);
        if (!m_model) {
            m_model = PropSkinAssetConfig::GetPropBoxModel(SkinId, &Owner());
            if (m_model) m_boxEffect = m_model->GetBelow<PropBoxEffect>(engine::Which::All);
            if (m_model) m_progress = m_model->GetBelow<PropBoxProgress>(engine::Which::All);
        }
    }
    if (m_boxEffect) m_boxEffect->SetInstId(instId);
}

void PropBoxView::UpdateView(sim::Frame& frame) {
    const sim::PropBox* box = Owner().IsActive() ? sim::FrameExtensions::GetPropBox(frame, instId) : nullptr;
    if (!box) return;
    if (box->Type == Opening || m_uiInfo) { // other boxes need no progress ring
        if (!m_uiInfo) m_uiInfo = UIPropBoxInfo::GetInfo();
        m_uiInfo->UpdatePos(Owner().WorldPosition(), offset);
        m_uiInfo->UpdateFillImg(*box);
        if (box->Type != Opening) UIPropBoxInfo::RecycleInfo(m_uiInfo);
    }
    if (m_progress && m_progress->Render && m_progress->Render->IsEnabled()) m_progress->Render->SetEnabled(false);
    const int32_t before = std::exchange(m_state, box->Type);
    if (!m_boxEffect) return;
    if (before != m_state) {
        if (m_state == Closed) m_boxEffect->PlayCloseAction();
        if (m_state == Opening) m_boxEffect->PlayOpenAction();
        if (m_state == Created)
            m_boxEffect->PlayCreateAction(float(frame.Number() - box->CreateTime) * ToFloat(frame.DeltaTime()));
    }
    if (m_state != Opened) return;
    const sim::PropNode* node = sim::FrameExtensions::GetPropNode(frame, box->PropNodeId);
    const int32_t count = node ? frame.Resolve(node->Props).Count() : 0;
    if (m_count < 0 && count > 0)
        m_boxEffect->PlayActiveAction(before != Opening);
    else if (m_count != 0 && count == 0)
        m_boxEffect->PlayEmptyAction(0);
    m_count = count;
}

// --- All loot boxes

// By skin id.
static auto& s_boxPools =
    common::PerGame<std::unordered_map<int32_t, std::unique_ptr<common::ObjectPool<Ref<PropBoxView>>>>>();

void PropBoxControl::Show() {
    if (!Instance) ObjectTools::AddGameObject(Path, nullptr, true);
    if (Instance) Instance->Owner().SetActive(true);
}
void PropBoxControl::Hide() {
    if (Instance) Instance->Owner().SetActive(false);
}
template <class Is>
static PropBoxView* FindView(const Is& is) {
    const auto found = std::ranges::find_if(s_boxViews, [&](const auto& view) { return view && is(*view); });
    return found == s_boxViews.end() ? nullptr : found->Get();
}
PropBoxView* PropBoxControl::GetView(int32_t instId) {
    return FindView([=](const PropBoxView& view) { return view.instId == instId; });
}
PropBoxView* PropBoxControl::GetViewByPropNodeId(int32_t nodeId) {
    return FindView([=](const PropBoxView& view) { return view.propNodeId == nodeId; });
}

static void PushPropBoxView(PropBoxView& view) {
    const auto pool = s_boxPools.find(view.SkinId);
    if (pool == s_boxPools.end()) return view.Owner().Destroy();
    view.Owner().SetActive(false);
    pool->second->Recycle(Ref<PropBoxView>(&view));
}
static PropBoxView* PopPropBoxView(const sim::PropBox& box) {
    constexpr int MaxPooled = 8;
    auto& pool = s_boxPools[SkinOf(box)];
    if (!pool)
        pool = std::make_unique<common::ObjectPool<Ref<PropBoxView>>>(
            MaxPooled,
            [] {
                PropBoxControl& control = *PropBoxControl::Instance;
                return Ref<PropBoxView>(
                    engine::Instantiate(control.viewItem->Owner(), &control.Owner()).Get<PropBoxView>());
            },
            [](Ref<PropBoxView> view) {
                if (view) view->Owner().Destroy();
            });
    return pool->Get().Get();
}

void PropBoxControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_tempTime = 1;
}
static void PushAllBoxViews() {
    for (const auto& view : std::vector(s_boxViews))
        if (view) PushPropBoxView(*view);
}
void PropBoxControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    PushAllBoxViews();
}
void PropBoxControl::OnGameResync(SimGame&) { // another box may have the same id
    PushAllBoxViews();
    m_tempTime = 1;
}
void PropBoxControl::OnDestroy() {
    s_boxPools.clear();
    if (Instance == this) Instance = nullptr;
}

void PropBoxControl::OnLateFrame() {
    constexpr float Interval = 0.2f;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    // Views are updated in every frame, even in those with a refresh: on slow devices, each frame has one.
    for (size_t i = 0; i < s_boxViews.size(); ++i)
        if (s_boxViews[i]) s_boxViews[i]->UpdateView(*frame);
    m_tempTime += engine::Time::Delta();
    if (m_tempTime >= Interval) Refresh(*frame); // new views have their first update in the next frame, after OnStart
}

void PropBoxControl::Refresh(sim::Frame& frame) {
    m_tempTime = 0;
    const sim::GameStatus status = frame.GameStatus();
    std::vector<const sim::PropBox*> chosen;
    if (BattleState::IsLoaded && !BattleState::IsSelfEnd && status != sim::GameStatus::UnInit &&
        status != sim::GameStatus::End) {
        const DuvFov* fov = CameraFollow::PlayerFov();
        for (auto&& [id, box] : sim::FrameExtensions::GetAllPropBox(frame)) {
            const bool isSeen = !onlyShowInCameraPropModel || (CheckInMainCamera(PlaceOf(box), -0.1f, -0.1f) &&
                                                               (!fov || fov->IsPropInFov(box.PropNodeId)));
            if (isSeen || (box.StartOpenTime != 0 &&
                           frame.Number() - box.StartOpenTime < sim::PropBoxConfig::GetPropBoxData(box.Id).OpenTime))
                chosen.push_back(&box);
        }
    }
    std::ranges::sort(chosen, {}, &sim::PropBox::InstId);
    for (const auto& view : std::vector(s_boxViews)) {
        if (view && !std::ranges::binary_search(chosen, view->instId, {}, &sim::PropBox::InstId))
            PushPropBoxView(*view);
    }
    for (const sim::PropBox* box : chosen)
        if (!GetView(box->InstId))
            if (PropBoxView* view = PopPropBoxView(*box)) view->InitView(*box);
}

} // namespace client
