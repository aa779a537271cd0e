#pragma once
#include <functional>

#include "engine/animation/clip.h"
#include "engine/scene/object.h"

namespace client {

class AnimationController;

// What DuvNode and DuvPanel share: an opening and a closing clip.
class AnimatedNode : public engine::Component {
  public:
    using Call = std::function<void()>;

    bool openEnable = true, openDisable = true;                   // whether it plays them at all
    engine::Asset<engine::AnimationClip> enableClip, disableClip; // its own; none: those that all share

    void OnAwake() override;

  protected:
    struct Clips {
        engine::ClipRef Enable, Disable;
    };
    virtual Clips SharedClips() const = 0;
    engine::Ref<AnimationController> m_ac;
};

} // namespace client
