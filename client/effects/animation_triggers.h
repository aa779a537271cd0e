#pragma once
#include <array>
#include <string>
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/effects/visibility.h"
#include "common/enum_names.h"
#include "engine/animation/animation.h"

// Animations of models that the simulation sets off.
namespace engine {
class Animator;
}
namespace sim {
class Frame;
class EventTriggerAnimator;
} // namespace sim
namespace client {

class AudioSourceInfo;

// Plays single clips by number; the first one whenever there is nothing else to do. Rests while nobody sees it.
class AnimationTrigger : public Component, public IVisibility {
  public:
    Ref<Object> root; // the model's
    int32_t TriggerID = 0;
    Asset<AnimationClip> m_showAnimClip; // whenever it is shown
    std::vector<Asset<AnimationClip>> m_AnimationClips;
    std::vector<Ref<AudioSourceInfo>> m_AudioSourceInfos; // one for each clip; may be none
    Asset<AnimationClip> m_SuffHarmAnimClip;              // when it is hurt
    bool m_ShStopAtEnd = false;                           // and it stays as it is then

    void PlayWithIndex(int animIndex, bool stopAtEnd, bool switchIdle, float time);
    void PlayIdle();

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void UpdateVisibility(bool visible, bool force) override;

  private:
    void InitView();
    void BindAnimation();
    void BindAnimationClip(const ClipRef& clip, const std::string& name);
    bool IsOwn(lockstep::EntityHandle entity) const;
    std::vector<std::string> m_ClipNames; // the numbered ones, then the one when shown, then the one when hurt
    int m_ClipIndex = 0;
    Ref<Animation> m_Animation;
    Ref<EntityViewBase> m_View;
    bool m_StopAtEnd = false, m_Init = false, m_Visible = true;
    double m_Time = 0; // when the clip was started
};

// What an animator can be told to do; the simulation names them by bits.
enum class AcPreset : int32_t { Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun };
ENUM_NAMES(AcPreset, Idle, Move, Attack, Death, Run, Alarm, Spell, Win, Jump, GraGun)

// Another controller for what an animator does.
struct RuntimeAc {
    AcPreset Type{};
    std::string Ac;
    RECORD(RuntimeAc, 0, Type, Ac)
};

// Sets an animator's parameters, one by its number or what a preset says.
class AnimatorTrigger : public Component {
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
    Ref<Animator> m_Animator;
    Ref<EntityViewBase> m_View;
};

// A clip whenever it is shown, then another one in a loop.
struct AnimationEffect : Component {
    Asset<AnimationClip> m_StartAnimClip, m_LoopAnimClip;
    void OnAwake() override;
    void OnEnable() override;

  private:
    void Bind(const Asset<AnimationClip>& clip, WrapMode wrap);
    Ref<Animation> m_Animation;
};

// Puts parts back to where they were when it was shown, and their animators to their start.
struct AnimatorResetParam {
    Ref<engine::Animator> Animator;
    Ref<Object> Transform;
    RECORD(AnimatorResetParam, 0, Animator, Transform)
    glm::vec3 Position{0}, Scale{1};
    glm::quat Rotation{1, 0, 0, 0};
};
struct AnimatorReset : Component {
    std::vector<AnimatorResetParam> ResetList;
    void Rebind();
    void OnEnable() override;
    void OnDisable() override { Rebind(); }
};

// For events of animations and buttons. An empty name: the default clip, or all.
struct AnimationTools : Component {
    Ref<Animation> an, stopAn; // what is played, and what is stopped
    void PlayAnimation(std::string anClipName);
    void StopAnimation(std::string anClipName);
    void PlayEndTest(std::string text);
};

} // namespace client
