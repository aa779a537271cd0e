#pragma once
#include <functional>
#include <string_view>

#include "engine/animation/animation.h"

namespace client {

// Hears the end of a clip from the clip's own event "OnEnd".
struct AnimationEventController : engine::Component {
    std::function<void()> OnPlayEnd;
    void OnEnd();
};

// Clips from a given moment on. A name that the object's Animation doesn't have does nothing.
namespace AnimationExtend {
using Callback = std::function<void()>;

void GotoAndPlay(engine::Animation& anim, std::string_view name, float time, Callback cb = {});
void GotoAndStop(engine::Animation& anim, std::string_view name, float time, Callback cb = {}); // holds that pose
void Play(engine::Animation& anim, std::string_view name, float time, float speed, Callback onPlayEnd = {});
// The callback takes the place of the object's earlier one.
void CheckAnimationEvent(engine::Animation& anim, engine::ClipState& state, Callback onPlayEnd);

} // namespace AnimationExtend
} // namespace client
