#include "client/views/interactables.h"

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/effects/audio_manager.h"
#include "client/tables/battle_asset_config.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/template.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using namespace engine;
using lockstep::SimEventDispatcher::Subscribe;
namespace FrameExtensions = sim::FrameExtensions;

COMPONENT(InteractableView, Component, id, modelKey, model, startParticle, blastParticle, startAudio, blastAudio,
          countDown)
COMPONENT(BoosterView, InteractableView, interval)
COMPONENT(MachineView, InteractableView, time, cd, circleNum, offset)
COMPONENT(PropSpawnerView, InteractableView, interval)
COMPONENT(TeleportView, InteractableView, time, isEternal, offset, canUseNode, startAn, StartAnEnd)

// Slow phones don't draw each tick: effects are also played for changes up to this many ticks ago.
static constexpr int JustNow = 2;

void InteractableView::OnStart() {
    if (modelKey.empty()) return;
    m_body = BattleAssetConfig::GetModel(BattleAssetConfig::GetBattleModel(modelKey), BodyParent(), false);
}
void InteractableView::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() == sim::GameStatus::UnInit) return;
    Update(*frame, CheckInMainCamera(Owner().WorldPosition(), -0.1f, -0.1f));
}

bool InteractableView::ShowModel(bool isShown) {
    if (!model || model->IsActive() == isShown) return false;
    model->SetActive(isShown);
    return true;
}

void InteractableView::ShowClock(float part, int pieces) {
    if (!countDown) return;
    if (countDown->Owner().IsActive() != (part > 0)) countDown->Owner().SetActive(part > 0);
    countDown->fill = part;
    countDown->pieces = pieces;
}
static int SecondsOf(int ticks) { return ticks / std::max(sim::PrototypeConfig::UpdateFPS(), 1); }

static void Play(const Ref<ParticleSystem>& particles, const Ref<AudioSourceInfo>& sound) {
    if (particles) particles->Owner().SetActive(true);
    if (particles && !particles->IsPlaying()) particles->Play();
    if (sound && !sound->IsPlaying) AudioManager::Instance().PlaySound(*sound);
}
void InteractableView::Start() { Play(startParticle, startAudio); }
void InteractableView::Blast() { Play(blastParticle, blastAudio); }

// Shows or hides the progress ring above an interactable.
template <class Info, class View>
static void ShowInfo(Ref<Info>& info, bool isWanted, const View& view) {
    if (!isWanted) return Info::RecycleInfo(info);
    if (!info) info = Info::GetInfo();
    info->InitData(view.id, view.time);
    info->UpdatePos(view.Owner().WorldPosition(), view.offset);
}

void BoosterView::Update(sim::Frame& frame, bool isOnScreen) {
    const int32_t* ready = FrameExtensions::TryGetBoosterTick(frame, id);
    const int left = ready ? *ready - frame.Number() : 0;
    if (ready && isOnScreen && left > 0) {
        if (ShowModel(false) && interval - left <= JustNow) Blast();
        return ShowClock(float(left) / float(interval), SecondsOf(interval));
    }
    if (ShowModel(ready && isOnScreen) && ready && isOnScreen && -left <= JustNow) Start();
    ShowClock(0, 0);
}

void MachineView::Update(sim::Frame& frame, bool isOnScreen) {
    const sim::MachineC* state = FrameExtensions::TryGetMachine(frame, id);
    const bool isUsedUp = !state && frame.GameStatus() == sim::GameStatus::Gaming; // has no uses left
    if (m_body && m_body->IsActive() == isUsedUp) m_body->SetActive(!isUsedUp);
    const bool isSeen = state && isOnScreen;
    const int left = isSeen ? state->CanUseTick - frame.Number() : 0;
    if (ShowModel(isSeen && left <= 0) && isSeen && -left <= JustNow) Start();
    ShowClock(float(left) / float(cd), circleNum);
    const bool isCharging = isSeen && left <= 0 && state->Tick != 0;
    ShowInfo(m_uiInfo, isCharging, *this);
}

void MachineView::OnEnable() {
    Subscribe<sim::EventOnMachineTrigger>(this, [this](auto& event) {
        if (event.MachineId == id) Blast();
    });
}
void MachineView::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    UIMachineInfo::RecycleInfo(m_uiInfo);
}

void PropSpawnerView::Update(sim::Frame& frame, bool isOnScreen) {
    if (frame.GameStatus() != sim::GameStatus::Gaming) return;
    const int32_t* ready = FrameExtensions::TryGetPropSpawnerTick(frame, id);
    const int left = ready ? *ready - frame.Number() : 0;
    const bool isSeen = ready && isOnScreen;
    if (ShowModel(isSeen && left <= 0)) {
        if (isSeen && left > 0 && interval - left <= JustNow) Blast();
        if (isSeen && left <= 0 && -left <= JustNow) Start();
    }
    ShowClock(isSeen ? float(left) / float(interval) : 0, SecondsOf(interval));
}

void TeleportView::OnEnable() {
    m_isKnown = false;
    if (canUseNode) canUseNode->SetActive(true);
    Subscribe<sim::EventGameStart>(this, [this](auto&) {
        if (canUseNode) canUseNode->SetActive(true);
    });
    Subscribe<sim::EventOnTeleportTrigger>(this, [this](auto& event) {
        if (event.TeleportId != id) return;
        if (canUseNode) canUseNode->SetActive(true);
        if (startAn && !startAn->IsPlaying()) startAn->Play();
        Start();
    });
}
void TeleportView::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    UITeleportInfo::RecycleInfo(m_uiInfo);
}

void TeleportView::StartAnEnd() {
    if (!isEternal && canUseNode) canUseNode->SetActive(false);
}

void TeleportView::Update(sim::Frame& frame, bool isOnScreen) {
    const int32_t* fires = FrameExtensions::TryGetTeleportTick(frame, id);
    // In a running battle that the client joins late, some teleports are already used up.
    if (!std::exchange(m_isKnown, true) && canUseNode) canUseNode->SetActive(fires);
    const bool isCharging = fires && *fires != 0 && isOnScreen;
    ShowInfo(m_uiInfo, isCharging, *this);
}

template <class View>
static View& PlaceView(Object& parent, const char* name, int id, lockstep::FixedVector3 at) {
    Object& made = Instantiate(Template(std::string("Prefabs/Battle/Interactables|") + name), &parent);
    made.Position = ToScene(at);
    View& view = *made.Get<View>();
    view.id = id;
    return view;
}

// Sets the size of the marks on the ground to that of the area in which a character must stand.
static void SetPlace(InteractableView& view, float radius) {
    for (GroundMark* mark : view.Owner().AllBelow<GroundMark>(Which::All)) mark->size = glm::vec2(radius * 2);
}

void MakeInteractables(Object& parent) {
    using sim::InteractionConfig;
    for (const auto& data : InteractionConfig::GetBoosterDict())
        PlaceView<BoosterView>(parent, "Booster", data.id, data.position).interval = data.interval;
    for (const auto& data : InteractionConfig::GetPropSpawnerDict())
        PlaceView<PropSpawnerView>(parent, "PropSpawner", data.id, data.position).interval = data.interval;
    for (const auto& data : InteractionConfig::GetTeleporters()) {
        auto& view = PlaceView<TeleportView>(parent, "Teleport", data.Id, data.Point);
        view.time = data.Time;
        view.isEternal = data.IsEternal;
        SetPlace(view, ToFloat(data.Distance));
    }
    for (const auto& data : InteractionConfig::GetMachineDict()) {
        auto& view = PlaceView<MachineView>(parent, "Machine", data.id, data.point);
        view.time = data.time;
        view.cd = data.cd;
        SetPlace(view, ToFloat(data.radius));
        view.modelKey = common::Format("Machine_{0}", data.graphId);
    }
}

} // namespace client
