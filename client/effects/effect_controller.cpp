#include "client/effects/effect_controller.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/effects/effect_ctrl.h"
#include "client/effects/link_initiator.h"
#include "client/effects/particle_controller.h"
#include "client/framework/logger_manager.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/squad_utils.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

// Binding to an entity, events, and playing one effect object.
namespace client {

using namespace engine;
using lockstep::EntityHandle;
using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(EffectController, SimViewCallbacks, EnableEffectId, m_TopMountPoint, m_MiddleMountPoint, m_BottomMountPoint,
          m_VisibleMountPoints, m_StealthAlpha, m_SmoothTotalTime, PlayerModel, BlinkColor, BlinkIntensity, BlinkTime,
          DissolveClipStart, DissolveClipEnd, DissolveTime, PickAudio, DiscardAudio, KillAudio, CureAudio)

// --- Binding

void EffectController::InitView() {
    m_entityView = Owner().GetAbove<EntityViewBase>();
    if (!m_entityView) m_entityView = Owner().GetBelow<EntityViewBase>();
    ShowPlayerModel(1);
    m_ExpectAlpha = 1; // the model's previous entity may have been hidden
    m_SmoothLeftTime = 0;
    OnLeaveDissolve();
    OnLeaveBlink();
}

void EffectController::Init(EntityHandle entity, Group* canvas) {
    m_entityView = EntityViewUpdaterPool::ViewOf(entity);
    m_playerCanvasGroup = canvas;
}

void EffectController::OnEnable() {
    SimViewCallbacks::OnEnable();
    InitView();
    ResetEffects();
    PlayEnableEffect();
    if (EntityViewUpdaterPool* views = EntityViewUpdaterPool::Instance(); views && m_entityView)
        views->OnEntityDestroyed.Add(
            [this](EntityViewBase& view) {
                if (&view == m_entityView.Get()) ResetEffects();
            },
            this);
    AddEvent();
}
void EffectController::OnDisable() {
    if (EntityViewUpdaterPool* views = EntityViewUpdaterPool::Instance()) views->OnEntityDestroyed.RemoveOwner(this);
    ResetAudios();
    SimViewCallbacks::OnDisable();
    RemoveEvent();
}
void EffectController::OnGameDestroyed(SimGame& game) {
    ResetEffects();
    SimViewCallbacks::OnGameDestroyed(game);
}
void EffectController::OnFrame() {
    CheckStealth();
    UpdateAlpha();
    CheckBlink();
    CheckDissolve();
    m_fading.Step(engine::Time::Delta());
}

void EffectController::PlayEnableEffect() {
    if (!m_entityView || !m_entityView->EntityHandle || EnableEffectId < 1) return;
    EffectInst inst;
    inst.EffectId = EnableEffectId;
    inst.SrcInstId = m_entityView->EntityHandle.Index;
    AutoEffectAsync(m_entityView->EntityHandle, inst, 1, {});
}

Object* EffectController::GetMountPoint(EffectMountPoint position) const {
    switch (position) {
    case EffectMountPoint::Top:
        return m_TopMountPoint.Get();
    case EffectMountPoint::Middle:
        return m_MiddleMountPoint.Get();
    case EffectMountPoint::Bottom:
        return m_BottomMountPoint.Get();
    case EffectMountPoint::LeftHand:
    case EffectMountPoint::RightHand:
        break;
    }
    for (const Object* each : Owner().AllObjects())
        if (const auto* hands = each->Get<HandPoints>())
            return position == EffectMountPoint::LeftHand ? hands->LeftMountPoint() : hands->RightMountPoint();
    return nullptr;
}
Object* EffectController::GetMountPoint(const EffectAssetData& record) const { return GetMountPoint(record.Position); }

// --- Events

bool EffectController::IsOwn(EntityHandle entity) const { return m_entityView && m_entityView->EntityHandle == entity; }

static bool IsShownTo(sim::EffectVisibleType who, EntityHandle entity) {
    switch (who) {
    case sim::EffectVisibleType::Self:
        return CameraFollow::IsSelf(entity);
    case sim::EffectVisibleType::Other:
        return !CameraFollow::IsSelf(entity);
    default:
        return true;
    }
}

static void SetLinkTarget(const sim::EventSetLinkTarget& event) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(event.target)) return;
    const EntityViewBase* source = EntityViewUpdaterPool::ViewOf(event.source);
    EntityViewBase* target = EntityViewUpdaterPool::ViewOf(event.target);
    if (!source || !target) return;
    if (auto* link = source->Owner().GetBelow<LinkInitiator>()) {
        link->MountPoint = event.mountPoint;
        link->SetInitiatorTarget(target);
    }
}

void EffectController::AddEvent() {
    if (std::exchange(m_isInitEvent, true)) return;
    Subscribe<sim::EventEffectEvent>(this, [this](sim::EventEffectEvent& event) {
        if (!IsOwn(event.Entity) || !IsShownTo(event.VisibleType, event.Entity)) return;
        if (event.EventType == sim::EffectEventType::Add)
            AddEffectAsync(event.Entity, event.EffectInst, event.FollowType, event.Target);
        else if (event.EventType == sim::EffectEventType::Remove)
            RemoveEffect(event.Entity, event.EffectInst, event.FollowType, event.Target);
        else if (event.EventType == sim::EffectEventType::Auto)
            AutoEffectAsync(event.Entity, event.EffectInst, event.FollowType, event.Target);
    });
    Subscribe<sim::EventSwitchWeapon>(this, [this](sim::EventSwitchWeapon& event) {
        if (IsOwn(event.Entity)) IsDirty = true;
    });
    Subscribe<sim::EventSetLinkTarget>(this, [this](sim::EventSetLinkTarget& event) {
        if (IsOwn(event.source)) SetLinkTarget(event);
    });
    if (PickAudio)
        Subscribe<sim::EventSelectProp>(this, [this](sim::EventSelectProp& event) {
            if (IsOwn(event.Entity) && PickAudio) AudioManager::Instance().PlaySound(*PickAudio);
        });
    if (KillAudio)
        Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& event) {
            if (IsOwn(event.Killer) && CameraFollow::IsSelf(event.Killer) && KillAudio)
                AudioManager::Instance().PlaySound(*KillAudio);
        });
    if (CureAudio)
        Subscribe<sim::EventCombatFsmChange>(this, [this](sim::EventCombatFsmChange& event) {
            if (!IsOwn(event.Entity) || !CureAudio) return;
            const bool heals = event.State == sim::CombatState::ReplenishBlood;
            const bool healed = event.PreviousState == sim::CombatState::ReplenishBlood;
            if (!heals)
                AudioManager::Instance().StopSound(*CureAudio);
            else if (!healed)
                AudioManager::Instance().PlaySound(*CureAudio);
        });
    CameraFollow::OnUpdateCamera.Add([this](sim::Frame& frame) { OnUpdateCamera(frame); }, this);
}
void EffectController::RemoveEvent() {
    if (!std::exchange(m_isInitEvent, false)) return;
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    CameraFollow::OnUpdateCamera.RemoveOwner(this);
}

void EffectController::OnUpdateCamera(sim::Frame& frame) {
    if (!m_entityView || !frame.Exists(m_entityView->EntityHandle)) return;
    const EntityHandle own = m_entityView->EntityHandle;
    const int flag = sim::SquadUtils::Flag(frame, own);
    if (LoggerManager::IsOpenUInfo) {
        const EntityHandle followed = CameraFollow::Followed();
        LoggerManager::UInfo("Camera Entity:", followed, " Self Entity:", own,
                             "Camera Flag:", sim::SquadUtils::Flag(frame, followed), "Self Flag:", flag);
    }
    const bool isTeam = CameraFollow::IsFlag(flag, false);
    SetGlow(!CameraFollow::IsFollow(own), isTeam ? &BattleAssetConfig::Instance().teammateColor : nullptr);
}

// --- One effect object

EffectPlayResult EffectController::PlayEffect(Object* object, std::function<void()> onEnd) {
    if (!object) return EffectPlayResult::PLAY_INVALID;
    auto result = EffectPlayResult::PLAY_FAILED;
    if (onEnd) {
        if (auto* particles = object->GetBelow<ParticleController>()) {
            particles->PlayWithAction(onEnd);
            result = EffectPlayResult::PLAY_SUCCESS;
        }
    } else if (auto* particles = object->GetBelow<engine::ParticleSystem>()) {
        if (particles->IsPlaying()) particles->Stop();
        particles->Play();
        result = EffectPlayResult::PLAY_SUCCESS;
    }
    if (auto* surface = object->Get<EffectCtrl>()) {
        if (onEnd) surface->OnEffectEnd.Add(std::move(onEnd));
        surface->EnableAnim = true;
        surface->SetEnabled(true);
        result = EffectPlayResult::PLAY_SUCCESS;
    }
    ShowEffect(object);
    return result;
}

static constexpr std::string_view EffectTag = "Effect";
void EffectController::ShowEffect(Object* object) {
    if (!object || object->Tag != EffectTag) return;
    for (Renderer* each : object->AllBelow<Renderer>(Which::All))
        if (each->Owner().Tag == EffectTag) each->Owner().SetActive(m_RealAlpha > 0.5f);
}
void EffectController::StopEffect(Object* object) {
    if (auto* surface = object ? object->Get<EffectCtrl>() : nullptr) surface->SetEffectCtrlEnable(false);
}
void EffectController::PlayEffectAudio(Object* object) {
    auto* sound = object ? object->Get<AudioSourceInfo>() : nullptr;
    if (!sound) return;
    sound->SetAudioSource(m_entityView.Get());
    AudioManager::Instance().PlaySound(*sound);
}

void EffectController::ResetAudios() {
    for (const auto& sound : {PickAudio, DiscardAudio, KillAudio, CureAudio})
        if (sound) AudioManager::Instance().StopSound(*sound);
}

} // namespace client
