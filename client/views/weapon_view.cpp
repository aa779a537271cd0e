#include "client/views/weapon_view.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/camera_shake.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/framework/game_setting.h"
#include "client/input/ui_attack_control.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/model_views.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using namespace engine;
using sim::CombatState;

COMPONENT(WeaponEffect, Component, AttackEffect, flashTime, AttackAudio, ReloadAudio, SwitchAudio, EmptyAudio)
COMPONENT(WeaponView, SimViewCallbacks, m_LeftMountPoint, m_RightMountPoint, m_Scale, delayHideTime, delayStartHideTime)

static void PlaySound(const Ref<AudioSourceInfo>& sound, PlayEnd onEnd = {}) {
    if (sound) AudioManager::Instance().PlaySound(*sound, std::move(onEnd));
}
void WeaponEffect::PlayAttackEffect() {
    PlaySound(AttackAudio);
    m_left = flashTime;
    if (AttackEffect) AttackEffect->SetActive(true);
}
void WeaponEffect::PlayReloadEffect() { PlaySound(ReloadAudio); }
void WeaponEffect::PlaySwitchEffect() { PlaySound(SwitchAudio); }
void WeaponEffect::PlayEmptyEffect(std::function<void()> onEnd) { PlaySound(EmptyAudio, std::move(onEnd)); }
void WeaponEffect::OnEnable() {
    m_left = 0;
    if (AttackEffect) AttackEffect->SetActive(false);
}
void WeaponEffect::OnFrame() {
    if (m_left <= 0) return;
    m_left -= Time::Delta();
    if (m_left <= 0 && AttackEffect) AttackEffect->SetActive(false);
}

void WeaponView::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_WeaponId = m_skinId = m_level = 0;
    m_delayStartHideTime = m_delayTime = 0;
    m_NextShakeTime = 0;
    m_isPlayingEmpty = false;
    if (m_WeaponObj) m_WeaponObj->Destroy();
    m_WeaponObj = nullptr;

    using lockstep::SimEventDispatcher::Subscribe;
    Subscribe<sim::EventTriggerThrow>(this, [this](sim::EventTriggerThrow& event) {
        if (event.Entity != Entity) return;
        m_delayTime = 0;
        m_delayStartHideTime = delayStartHideTime;
    });
    Subscribe<sim::EventOnAttack>(this, [this](sim::EventOnAttack& event) {
        if (event.Entity == Entity) OnAttack();
    });
    Subscribe<sim::EventCombatFsmChange>(this, [this](sim::EventCombatFsmChange& event) {
        if (event.Entity == Entity && event.State == CombatState::Reload &&
            event.PreviousState != CombatState::Reload && m_WeaponEffect)
            m_WeaponEffect->PlayReloadEffect();
    });
}
void WeaponView::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}

void WeaponView::OnAttack() {
    if (m_inThrowing || !m_WeaponObj) return;
    if (CameraFollow::IsFollow(Entity)) m_CurAttackTime = m_NextShakeTime = Time::Now();
    if (m_WeaponEffect) m_WeaponEffect->PlayAttackEffect();
}
bool WeaponView::IsArmed() const {
    return m_WeaponObj && m_WeaponObj->IsActive() && m_WeaponObj->GetBelow<Renderer>(Which::All);
}

void WeaponView::OnUpdateView(sim::Frame& frame) {
    if (Entity && m_RightMountPoint) UpdateWeapon(OwnHero::FrameOfHands(frame, Entity));
}

bool WeaponView::Choose(sim::Frame& frame, Held& held) {
    m_inThrowing = false;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity);
    const CombatState state = fsm ? fsm->State : CombatState::Idle;
    if (state == CombatState::ReplenishBlood) {
        m_WeaponId = 0;
        held.Prop = held.Skin = sim::PropConfig::GetBloodBottleVolumeId();
        return true;
    }
    if (state == CombatState::Throwing) {
        m_WeaponId = 0;
        const auto* bag = frame.TryGet<sim::Knapsack>(Entity);
        if (!bag || bag->lastTacId == 0) return true;
        const sim::TacticalType type = sim::TacticalPropConfig::GetData(bag->lastTacId).type;
        m_inThrowing = type == sim::TacticalType::Throw || type == sim::TacticalType::Aim;
        if (m_inThrowing) held = {bag->lastTacId, bag->lastTacSkinId};
        return true;
    }
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(*frame.TryGet<sim::WeaponContainer>(Entity));
    if (weapon.WeaponId == 0) return false;
    held = {m_WeaponId = weapon.WeaponId, weapon.SkinId};
    return true;
}

void WeaponView::UpdateWeapon(sim::Frame& frame) {
    if (!frame.Has<sim::WeaponContainer>(Entity)) return;
    Held held;
    if (!Choose(frame, held)) return;
    const int32_t level = held.Prop == 0 ? 0 : sim::PropConfig::GetPropDataById(held.Prop).Level;
    if (held.Skin == m_skinId && level == m_level) return;
    const bool isChange = m_skinId != 0; // else the model has just been created
    if (held.Skin != m_skinId && m_WeaponObj) {
        m_WeaponObj->Destroy();
        m_WeaponObj = nullptr;
    }
    m_skinId = held.Skin;
    m_level = level;
    if (m_skinId == 0) return;
    if (!m_WeaponObj) {
        const ModelAsset& model = PropSkinAssetConfig::GetPropSkinAssetData(m_skinId).handModel;
        if (!model.IsSet()) return;
        m_WeaponObj = BattleAssetConfig::GetModel(model, m_RightMountPoint.Get(), false);
        if (!m_WeaponObj) return;
        m_WeaponObj->Position = glm::vec3(0);
        m_WeaponObj->Rotation = glm::quat(1, 0, 0, 0);
        m_WeaponObj->Scale = glm::vec3(m_Scale);
    }
    ModelSkinView::Update(*m_WeaponObj, m_level);
    m_WeaponEffect = m_WeaponObj->GetBelow<WeaponEffect>(Which::All);
    if (m_WeaponEffect && isChange) m_WeaponEffect->PlaySwitchEffect();
    if (auto* effects = Owner().GetAbove<EffectController>()) {
        effects->IsDirty = true;
        effects->SetTransparent(effects->RealAlpha()); // like the body
        effects->OnUpdateCamera(frame);
    }
}

// A thrown prop disappears from the hand shortly after the throw; the next one appears later.
void WeaponView::UpdateHandModel() {
    if (!m_inThrowing) {
        m_delayStartHideTime = m_delayTime = 0;
    } else {
        if (m_delayStartHideTime > 0) {
            m_delayStartHideTime -= Time::Delta();
            if (m_delayStartHideTime <= 0) m_delayTime = delayHideTime;
        }
        if (m_delayTime > 0) {
            m_delayTime -= Time::Delta();
            if (m_delayTime > 0) return m_WeaponObj->SetActive(false);
        }
    }
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(Entity)) return;
    frame = &OwnHero::FrameOfHands(*frame, Entity);
    const auto* hands = frame->TryGet<sim::WeaponContainer>(Entity);
    const auto* fsm = frame->TryGet<sim::CombatFsm>(Entity);
    const bool isLying = fsm && (fsm->State == CombatState::Fall || fsm->State == CombatState::Death);
    const bool isShown = !isLying && !(hands && hands->WeaponNodeIsHide);
    if (m_WeaponObj->IsActive() != isShown) m_WeaponObj->SetActive(isShown);
}

// Shakes the camera for each shot of the followed character, for some weapons several times.
void WeaponView::UpdateWeaponShake() {
    const double now = Time::Now();
    const bool isNew = m_NextShakeTime == m_CurAttackTime;
    if (m_NextShakeTime == 0 || m_WeaponId == 0 || (!isNew && now < m_NextShakeTime)) return;
    const sim::WeaponData& weapon = sim::WeaponConfig::GetData(m_WeaponId);
    const auto timeOf = [&](int32_t ticks) { return m_CurAttackTime + double(ticks) / GameSetting::UpdateFPS(); };
    if (isNew && !weapon.ShakeTicks.empty()) m_NextShakeTime = timeOf(weapon.ShakeTicks[0]);
    if (now < m_NextShakeTime) return;
    CameraShake::MainCameraShake({weapon.ShakeType, weapon.ShakeTime, weapon.ShakeAmount, weapon.ShakeSpeed});
    const auto next =
        std::ranges::find_if(weapon.ShakeTicks, [&](int32_t ticks) { return timeOf(ticks) > m_NextShakeTime; });
    m_NextShakeTime = next == weapon.ShakeTicks.end() ? 0 : timeOf(*next);
}

// Plays the sound of an empty weapon while the player tries to fire without any bullets left.
void WeaponView::CheckWeaponEmpty() {
    if (!m_WeaponEffect || !CameraFollow::IsSelf(Entity)) return;
    if (!UIAttackControl::Instance || !UIAttackControl::Instance->IsDown()) {
        m_isPlayingEmpty = false;
        return;
    }
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* bag = frame ? frame->TryGet<sim::Knapsack>(Entity) : nullptr;
    if (m_isPlayingEmpty || !bag || bag->BulletBagVal > 0 || !frame->Has<sim::WeaponContainer>(Entity)) return;
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(*frame, Entity);
    if (weapon.WeaponId == 0 || weapon.BulletNum >= sim::WeaponConfig::GetNeedBulletCount(weapon)) return;
    m_isPlayingEmpty = true;
    m_WeaponEffect->PlayEmptyEffect([self = Ref<WeaponView>(this)] {
        if (self) self->m_isPlayingEmpty = false;
    });
}

void WeaponView::OnFrame() {
    if (m_WeaponObj) UpdateHandModel();
    UpdateWeaponShake();
    CheckWeaponEmpty();
}

} // namespace client
