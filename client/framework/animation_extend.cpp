#include "client/framework/animation_extend.h"

#include "client/framework/engine_object_extend.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(AnimationEventController, engine::Component, OnEnd)

void AnimationEventController::OnEnd() {
    if (auto ended = OnPlayEnd) ended(); // copied: the callback may set another one
}

namespace AnimationExtend {

static constexpr const char* s_OnEndName = "OnEnd";

void GotoAndPlay(engine::Animation& anim, std::string_view name, float time, Callback cb) {
    Play(anim, name, time, 1, std::move(cb));
}
void GotoAndStop(engine::Animation& anim, std::string_view name, float time, Callback cb) {
    Play(anim, name, time, 0, std::move(cb));
}

void Play(engine::Animation& anim, std::string_view name, float time, float speed, Callback onPlayEnd) {
    engine::ClipState* state = name.empty() ? nullptr : anim.State(name);
    if (!state) return;
    if (onPlayEnd) CheckAnimationEvent(anim, *state, std::move(onPlayEnd));
    state->Time = time;
    state->Speed = speed;
    anim.Play(name);
}

void CheckAnimationEvent(engine::Animation& anim, engine::ClipState& state, Callback onPlayEnd) {
    auto& controller = GetOrAddComponent<AnimationEventController>(anim.Owner());
    if (!state.Clip->FindEvent(s_OnEndName)) state.Clip->events.push_back({state.Length(), s_OnEndName, 0});
    controller.OnPlayEnd = std::move(onPlayEnd);
    anim.Rewind();
}

} // namespace AnimationExtend
} // namespace client
