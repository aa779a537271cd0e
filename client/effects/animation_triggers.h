#pragma once
#include <array>
#include <string>
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/effects/visibility.h"
#include "common/enum_names.h"
#include "engine/animation/animation.h"

// Plays animations of models when the simulation triggers them.
namespace engine {
class Animator;
}
namespace sim {
class Frame;
class EventTriggerAnimator;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;

// Plays single clips by index, and the first one while idle. Paused while the model isn't visible.
class AnimationTrigger : public engine::Component, public IVisibility {
  public:
    Ref<Object> root; // the model's root
    int32_t TriggerID = 0;
    engine::Asset<engine::AnimationClip> m_showAnimClip; // played when the model is shown
    std::vector<engine::Asset<engine::AnimationClip>> m_AnimationClips;
    std::vector<Ref<AudioSourceInfo>> m_AudioSourceInfos;    // by clip; null: silent
    engine::Asset<engine::AnimationClip> m_SuffHarmAnimClip; // played when the entity is damaged
    bool m_ShStopAtEnd = false;                              // holds the last pose of the damage clip

    void PlayWithIndex(int animIndex, bool stopAtEnd, bool switchIdle, float time);
    void PlayIdle();

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void UpdateVisibility(bool visible, bool force) override;

  private:
    void InitView();
    void BindAnimation();
    void BindAnimationClip(const engine::ClipRef& clip, const std::string& name);
    bool IsOwn(lockstep::EntityHandle entity) const;
    std::vector<std::string> m_ClipNames; // by index: m_AnimationClips, then the clips for showing and for damage
    int m_ClipIndex = 0;
    Ref<engine::Animation> m_Animation;
    Ref<EntityViewBase> m_View;
    bool m_StopAtEnd = false, m_Init = false, m_Visible = true;
    double m_Time = 0; // when the clip was started
};

// Actions of an animator that the simulation requests, one bit for each.
enum class AcPreset : int32_t { Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun };
ENUM_NAMES(AcPreset, Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun)

// Replaces an animator's controller for a preset.
struct RuntimeAc {
    AcPreset Type{};
    std::string Ac;
    RECORD(RuntimeAc, 0, Type, Ac)
};

// Sets an animator's parameters: one by its index, or those of presets.
class AnimatorTrigger : public engine::Component {
  public:
    Ref<Object> root;
    int32_t TriggerID = 0;
    std::vector<RuntimeAc> m_RuntimeAcs;
    void OnEnable() override;
    void OnDisable() override;

  private:
    void TriggerAnimator(const sim::EventTriggerAnimator& event);
    void TriggerPresetAnimator(sim::Frame* frame, const sim::EventTriggerAnimator& event);
    void Play(AcPreset preset, bool isMoving, bool isOn);
    Ref<engine::Animator> m_Animator;
    Ref<EntityViewBase> m_View;
};

// Plays a clip when the object is shown, then loops another one.
struct AnimationEffect : engine::Component {
    engine::Asset<engine::AnimationClip> m_StartAnimClip, m_LoopAnimClip;
    void OnAwake() override;
    void OnEnable() override;

  private:
    void Bind(const engine::Asset<engine::AnimationClip>& clip, engine::WrapMode wrap);
    Ref<engine::Animation> m_Animation;
};

struct AnimatorResetParam { // a part that AnimatorReset resets, with its original transform
    Ref<engine::Animator> Animator;
    Ref<Object> Transform;
    RECORD(AnimatorResetParam, 0, Animator, Transform)
    glm::vec3 Position{0}, Scale{1};
    glm::quat Rotation{1, 0, 0, 0};
};
// Restores the transforms that parts had when the object was enabled, and resets their animators.
struct AnimatorReset : engine::Component {
    std::vector<AnimatorResetParam> ResetList;
    void Rebind();
    void OnEnable() override;
    void OnDisable() override { Rebind(); }
};

// Functions for events of animations and buttons. Empty name: the default clip, or all clips.
struct AnimationTools : engine::Component {
    Ref<engine::Animation> an, stopAn; // the one to play, and the one to stop
    void PlayAnimation(std::string anClipName);
    void StopAnimation(std::string anClipName);
    void PlayEndTest(std::string text);
};

} // namespace client
