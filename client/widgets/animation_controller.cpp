#include "client/widgets/animation_controller.h"

#include "client/effects/audio_manager.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/ui/button.h"

namespace client {

using engine::WrapMode;
using State = DUVAnimationEnum;

COMPONENT(AnimationController, engine::Component, m_EnableClip, m_DisableClip, m_NormalClip, m_PressedClip,
          m_ReleasedClip, IsDestoryAfterDisable, onPointerDownTriggerBtn, OnEnterStateEnd, Disable)

static constexpr const char* EndEvent = "OnEnterStateEnd";

namespace {
// Receives the presses. It is a separate component, added only if needed, since any Pressable blocks presses for the
// objects behind: panels that only open and close must let them pass.
struct AnimationControllerPress : engine::Component, engine::Pressable {
    void OnPointerUp(engine::Pointer& pointer) override {
        if (auto* controller = Owner().Get<AnimationController>()) controller->OnPointerUp(pointer);
    }
    void OnPointerCancel(engine::Pointer&) override {}
};
COMPONENT(AnimationControllerPress, engine::Component)
} // namespace

// --- Setup

void AnimationController::OnAwake() {
    const engine::Asset<engine::AnimationClip>* stored[] = {nullptr,       &m_EnableClip,  &m_DisableClip,
                                                            &m_NormalClip, &m_PressedClip, &m_ReleasedClip};
    for (size_t i = 1; i < StateCount; ++i)
        if (!m_clips[i]) m_clips[i] = engine::FindClip(stored[i]->Path);
    InitButton();
    InitAnimation();
    InitDUVAnimationState();
    m_releasedAudioSourceInfo = Owner().Get<AudioSourceInfo>();
}

void AnimationController::InitButton() {
    m_Button = Owner().Get<engine::Button>();
    if (m_Button) m_Button->clicksItself = false; // InvokeButtonClick raises its click instead
    const bool isPressed = m_Button || m_clips[size_t(State::PointerDown)] || m_clips[size_t(State::PointerUp)];
    if (isPressed && !Owner().Get<AnimationControllerPress>()) Owner().Add<AnimationControllerPress>();
}

void AnimationController::InitAnimation() {
    m_Animation = Owner().Get<engine::Animation>();
    if (!m_Animation) m_Animation = &Owner().Add<engine::Animation>();
}

void AnimationController::InitDUVAnimationState() {
    BindAnimationClip(State::Enable, WrapMode::Once);
    BindAnimationClip(State::Disable, WrapMode::Once);
    BindAnimationClip(State::Normal, WrapMode::Loop);
    BindAnimationClip(State::PointerDown, WrapMode::Once);
    BindAnimationClip(State::PointerUp, WrapMode::Once);
}

void AnimationController::BindAnimationClip(State state, WrapMode mode) {
    const Clip& source = m_clips[size_t(state)];
    if (!source || IsBound(state)) return;
    Clip copy = engine::CopyOf(source);
    copy->wrap = mode;
    std::erase_if(copy->events, [](const engine::AnimationEvent& each) { return each.method == EndEvent; });
    if (!copy->IsLooping()) copy->events.push_back({copy->length, EndEvent, int(state)});
    m_Animation->RemoveClip(source->name);
    m_Animation->AddClip(copy, ToText(state));
    m_AllAnimationStates[size_t(state)] = std::move(copy);
}

void AnimationController::SetButtonClip(Clip nc, Clip pc, Clip rc, Call cBack) {
    m_clips[size_t(State::Normal)] = std::move(nc);
    m_clips[size_t(State::PointerDown)] = std::move(pc);
    m_clips[size_t(State::PointerUp)] = std::move(rc);
    m_clickBack = std::move(cBack);
    InitButton();
    InitAnimation();
    InitDUVAnimationState();
    m_releasedAudioSourceInfo = Owner().Get<AudioSourceInfo>();
}

void AnimationController::SetEnableClip(Clip ec, Clip dc) {
    m_clips[size_t(State::Enable)] = std::move(ec);
    m_clips[size_t(State::Disable)] = std::move(dc);
    InitAnimation();
    InitDUVAnimationState();
    if (IsLive()) Open();
}

// --- Opening and closing

void AnimationController::OnEnable() { Open(); }

void AnimationController::Open() {
    const Clip& hidden = m_clips[size_t(State::Disable)];
    if (m_clips[size_t(State::Enable)] && hidden) hidden->Sample(Owner(), hidden->length);
    if (IsBound(State::Enable))
        SetDUVAnimationState(State::Enable);
    else if (IsBound(State::Normal))
        SetDUVAnimationState(State::Normal);
    else
        m_CurState = State::None;
    m_onDisabled = nullptr;
}

void AnimationController::Disable(Call onDisabled) {
    if (!m_onDisabled) m_onDisabled = std::move(onDisabled);
    if (IsBound(State::Disable) && IsLive()) {
        if (m_CurState != State::Disable || !IsPlaying()) SetDUVAnimationState(State::Disable);
    } else if (Call call = std::exchange(m_onDisabled, nullptr))
        call();
}

void AnimationController::SetDUVAnimationState(State state) {
    if (!IsBound(state))
        return common::SimLog::Warn("Set state error! cur state->{0} new state->{1}", ToText(m_CurState),
                                    ToText(state));
    m_CurState = state;
    m_Animation->Rewind();
    m_Animation->Play(ToText(state));
}

bool AnimationController::IsPlaying() const { return m_Animation && m_Animation->IsPlaying(); }

void AnimationController::OnEnterStateEnd(int32_t state) {
    switch (State(state)) {
    case State::Enable:
        if (IsBound(State::Normal)) SetDUVAnimationState(State::Normal);
        break;
    case State::Disable: // the callback may show the object again, or close it
        if (Call call = std::exchange(m_onDisabled, nullptr)) call();
        if (IsDestoryAfterDisable) Owner().Destroy();
        break;
    case State::PointerDown:
        if (IsBound(State::PointerUp)) SetDUVAnimationState(State::PointerUp);
        if (onPointerDownTriggerBtn) InvokeButtonClick();
        break;
    case State::PointerUp:
        if (!onPointerDownTriggerBtn) InvokeButtonClick();
        break;
    default:
        break;
    }
}

// --- Presses

bool AnimationController::CheckButtonEnabled() const {
    return !m_Button || (m_Button->IsEnabled() && m_Button->IsInteractable());
}

void AnimationController::OnPointerUp(engine::Pointer& pointer) {
    if (!CheckButtonEnabled() || pointer.IsDragging || pointer.Button != 0) return;
    m_isClick = pointer.Over && pointer.Over->IsBelow(Owner());
    if (IsBound(State::PointerDown) && IsBound(State::PointerUp))
        SetDUVAnimationState(State::PointerDown);
    else
        InvokeButtonClick();
}

void AnimationController::InvokeButtonClick() {
    if (!CheckButtonEnabled() || !m_isClick) return;
    if (m_releasedAudioSourceInfo)
        if (AudioManager* audio = AudioManager::TryInstance()) audio->PlaySound(*m_releasedAudioSourceInfo);
    if (m_Button) m_Button->Click();
    if (m_clickBack) m_clickBack();
}

} // namespace client
