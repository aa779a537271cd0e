#pragma once
#include <array>
#include <cstdint>
#include <functional>

#include "common/enum_names.h"
#include "engine/animation/animation.h"

// A state machine for the animations of interface objects. Each state plays a clip on the object:
//     Enable -> Normal            when the object is shown
//     Disable -> the callback     after Disable()
//     PointerDown -> PointerUp    when a press ends on it; then its button is clicked
// States without a clip are skipped. DuvNode, DuvPanel and DuvButton set one up.
namespace engine {
struct Button;
struct Pointer;
} // namespace engine
namespace client {

class AudioSourceInfo;

enum class DUVAnimationEnum : int32_t { None, Enable, Disable, Normal, PointerDown, PointerUp };
ENUM_NAMES(DUVAnimationEnum, None, Enable, Disable, Normal, PointerDown, PointerUp)

class AnimationController : public engine::Component {
  public:
    using Clip = engine::ClipRef;
    using Call = std::function<void()>;

    // Stored fields.
    engine::Asset<engine::AnimationClip> m_EnableClip, m_DisableClip, m_NormalClip, m_PressedClip, m_ReleasedClip;
    bool IsDestoryAfterDisable = false;   // destroys the object after closing
    bool onPointerDownTriggerBtn = false; // raises the click before the clip for the release, not after it

    // A clip that is already set stays.
    void SetButtonClip(Clip nc, Clip pc, Clip rc, Call cBack);
    void SetEnableClip(Clip ec, Clip dc);
    // Closes with an animation, or at once if the object isn't visible. While it is closing, further callbacks are
    // ignored.
    void Disable(Call onDisabled = {});
    void SetDUVAnimationState(DUVAnimationEnum state);
    void SetPointerDownTriggerBtn(bool trigger) { onPointerDownTriggerBtn = trigger; }
    DUVAnimationEnum CurState() const { return m_CurState; }
    bool IsPlaying() const;
    bool CheckButtonEnabled() const; // true if there is no button
    void InvokeButtonClick();

    void OnPointerUp(engine::Pointer& pointer);
    void OnEnterStateEnd(int32_t state); // animation event at the end of each clip

    void OnAwake() override;
    void OnEnable() override;

  private:
    static constexpr size_t StateCount = 6;
    bool IsBound(DUVAnimationEnum state) const { return m_AllAnimationStates[size_t(state)] != nullptr; }
    void InitButton();
    void InitAnimation();
    void InitDUVAnimationState();
    void BindAnimationClip(DUVAnimationEnum state, engine::WrapMode mode);
    void Open();

    std::array<Clip, StateCount> m_clips;              // as configured
    std::array<Clip, StateCount> m_AllAnimationStates; // copies for this object
    engine::Ref<engine::Animation> m_Animation;
    engine::Ref<engine::Button> m_Button;
    engine::Ref<AudioSourceInfo> m_releasedAudioSourceInfo;
    DUVAnimationEnum m_CurState = DUVAnimationEnum::None;
    bool m_isClick = false;
    Call m_onDisabled, m_clickBack;
};

} // namespace client
