#pragma once
#include <functional>

#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/effect_controller.h"

namespace client {

class AudioSourceInfo;

// On the model of a weapon in somebody's hand.
class WeaponEffect : public Component {
  public:
    Ref<Object> AttackEffect; // the flash of a shot
    float flashTime = 0.06f;  // s
    Ref<AudioSourceInfo> AttackAudio, ReloadAudio, SwitchAudio, EmptyAudio;
    void PlayAttackEffect();
    void PlayReloadEffect();
    void PlaySwitchEffect();
    void PlayEmptyEffect(std::function<void()> onEnd); // the clip is empty, and so is the bag
    void OnEnable() override;
    void OnFrame() override;

  private:
    float m_left = 0;
};

// Beside a hero's battle model: puts what he uses into his hand, in its skin: the weapon, the bottle that he drinks
// from, or what he is about to throw.
class WeaponView : public SimViewCallbacks, public HandPoints {
  public:
    Ref<Object> m_LeftMountPoint, m_RightMountPoint;
    float m_Scale = 1;
    float delayHideTime = 1.4f, delayStartHideTime = 0.3f; // s that the hand is empty after a throw, and until then

    lockstep::EntityHandle Entity;
    int32_t WeaponId() const { return m_WeaponId; } // 0: he holds something else
    bool IsArmed() const;                           // something shows in the hand

    Object* LeftMountPoint() const override { return m_LeftMountPoint.Get(); }
    Object* RightMountPoint() const override { return m_RightMountPoint.Get(); }
    void OnEnable() override;
    void OnDisable() override; // one that waits for its next battle hears nothing
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;

  private:
    struct Held {
        int32_t Prop = 0, Skin = 0;
    };
    bool Choose(sim::Frame& frame, Held& held); // false: it stays as it is
    void UpdateWeapon(sim::Frame& frame);
    void UpdateHandModel();
    void OnAttack();
    void UpdateWeaponShake();
    void CheckWeaponEmpty();

    Ref<Object> m_WeaponObj;
    Ref<WeaponEffect> m_WeaponEffect;
    int32_t m_WeaponId = 0, m_skinId = 0, m_level = 0;
    bool m_inThrowing = false, m_isPlayingEmpty = false;
    float m_delayStartHideTime = 0, m_delayTime = 0; // left
    double m_CurAttackTime = 0, m_NextShakeTime = 0; // 0: no shake is to come
};

} // namespace client
