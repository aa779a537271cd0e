#pragma once
#include <functional>

#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_controller.h"

namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;

// Component of a weapon's hand model: muzzle flash and sounds.
class WeaponEffect : public engine::Component {
  public:
    Ref<Object> AttackEffect; // muzzle flash
    float flashTime = 0.06f;  // s
    Ref<AudioSourceInfo> AttackAudio, ReloadAudio, SwitchAudio, EmptyAudio;
    void PlayAttackEffect();
    void PlayReloadEffect();
    void PlaySwitchEffect();
    void PlayEmptyEffect(std::function<void()> onEnd); // when the player fires without bullets
    void OnEnable() override;
    void OnFrame() override;

  private:
    float m_left = 0;
};

// Component of a character's battle model: shows in its hand, with the player's skin, the weapon, the healing bottle
// while drinking, or the prop that is about to be thrown.
class WeaponView : public SimViewCallbacks, public HandPoints {
  public:
    Ref<Object> m_LeftMountPoint, m_RightMountPoint;
    float m_Scale = 1;
    // The hand is empty for delayHideTime, from delayStartHideTime after a throw, in s.
    float delayHideTime = 1.4f, delayStartHideTime = 0.3f;

    lockstep::EntityHandle Entity;
    int32_t WeaponId() const { return m_WeaponId; } // 0: the hand holds no weapon
    bool IsArmed() const;                           // whether something is visible in the hand

    Object* LeftMountPoint() const override { return m_LeftMountPoint.Get(); }
    Object* RightMountPoint() const override { return m_RightMountPoint.Get(); }
    void OnEnable() override;
    void OnDisable() override; // unsubscribes: pooled models receive no events
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;

  private:
    struct Held {
        int32_t Prop = 0, Skin = 0;
    };
    bool Choose(sim::Frame& frame, Held& held); // what the hand holds; false: no change
    void UpdateWeapon(sim::Frame& frame);
    void UpdateHandModel();
    void OnAttack();
    void UpdateWeaponShake();
    void CheckWeaponEmpty();

    Ref<Object> m_WeaponObj;
    Ref<WeaponEffect> m_WeaponEffect;
    int32_t m_WeaponId = 0, m_skinId = 0, m_level = 0;
    bool m_inThrowing = false, m_isPlayingEmpty = false;
    float m_delayStartHideTime = 0, m_delayTime = 0; // s left
    double m_CurAttackTime = 0, m_NextShakeTime = 0; // 0: no camera shake is due
};

} // namespace client
