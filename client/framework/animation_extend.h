#pragma once
#include <functional>
#include <string_view>

#include "engine/animation/animation.h"

namespace client {

// Calls back at the clip's event "OnEnd".
struct AnimationEventController : engine::Component {
    std::function<void()> OnPlayEnd;
    void OnEnd();
};

// Plays clips from a given time, in s. Names that the object's Animation lacks are ignored.
namespace AnimationExtend {
using Callback = std::function<void()>;

void GotoAndPlay(engine::Animation& anim, std::string_view name, float time, Callback cb = {});
void GotoAndStop(engine::Animation& anim, std::string_view name, float time, Callback cb = {}); // pauses at that time
void Play(engine::Animation& anim, std::string_view name, float time, float speed, Callback onPlayEnd = {});
// Calls back when the clip ends, in place of the object's earlier callback.
void CheckAnimationEvent(engine::Animation& anim, engine::ClipState& state, Callback onPlayEnd);

} // namespace AnimationExtend
} // namespace client
