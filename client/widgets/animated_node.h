#pragma once
#include <functional>

#include "engine/animation/clip.h"
#include "engine/scene/object.h"

namespace client {

class AnimationController;

// Base of DuvNode and DuvPanel: a component with an opening and a closing animation.
class AnimatedNode : public engine::Component {
  public:
    using Call = std::function<void()>;

    bool openEnable = true, openDisable = true;                   // whether it has an opening and a closing animation
    engine::Asset<engine::AnimationClip> enableClip, disableClip; // unset: the shared clips of ResourceAssetConfig

    void OnAwake() override;

  protected:
    struct Clips {
        engine::ClipRef Enable, Disable;
    };
    virtual Clips SharedClips() const = 0;
    engine::Ref<AnimationController> m_ac;
};

} // namespace client
