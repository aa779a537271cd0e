#pragma once
#include <string>

#include "engine/animation/animation.h"

namespace client {

// A reward with an animation for each state: locked, available, collected.
class UIAnNode : public engine::Component {
  public:
    std::string state;                                                     // "default", "canGet", "got"
    engine::Asset<engine::AnimationClip> defaultClip, canGetClip, gotClip; // unset: the shared clips

    void ToDefault(bool isForce); // isForce: restarts the clip
    void ToCanGet(bool isForce);
    void ToGot(bool isForce);
    void SetState(bool isGot, bool canGet, bool isForce);
    void PlayClip();

    void OnAwake() override;
    void OnEnable() override;

  private:
    void InitAnimation();
    void BindAnimationClip(const engine::ClipRef& clip, const char* clipName);
    void To(const char* look, bool isForce);
    engine::Ref<engine::Animation> m_animation;
};

} // namespace client
