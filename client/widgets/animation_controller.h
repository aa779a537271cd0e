#pragma once
#include <array>
#include <cstdint>
#include <functional>

#include "common/enum_names.h"
#include "engine/animation/animation.h"

// How things of the interface come, go and are pressed: each state plays one clip on the object itself.
//     Enable -> Normal            whenever it is shown
//     Disable -> the callback     when it is asked to go
//     PointerDown -> PointerUp    when a press ends on it; then the button beside it clicks
// A state without a clip is passed over at once. DuvNode, DuvPanel and DuvButton set one up.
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

    // Stored.
    engine::Asset<engine::AnimationClip> m_EnableClip, m_DisableClip, m_NormalClip, m_PressedClip, m_ReleasedClip;
    bool IsDestoryAfterDisable = false;   // the object goes when it has closed
    bool onPointerDownTriggerBtn = false; // the click comes before the released clip, not after it

    // A state keeps the clip that it got first.
    void SetButtonClip(Clip nc, Clip pc, Clip rc, Call cBack);
    void SetEnableClip(Clip ec, Clip dc);
    // Of several callbacks before it has closed only the first is called. What doesn't show closes at once.
    void Disable(Call onDisabled = {});
    void SetDUVAnimationState(DUVAnimationEnum state);
    void SetPointerDownTriggerBtn(bool trigger) { onPointerDownTriggerBtn = trigger; }
    DUVAnimationEnum CurState() const { return m_CurState; }
    bool IsPlaying() const;
    bool CheckButtonEnabled() const; // true when there is no button
    void InvokeButtonClick();

    void OnPointerUp(engine::Pointer& pointer);
    void OnEnterStateEnd(int32_t state); // called by the clips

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

    std::array<Clip, StateCount> m_clips;              // as given
    std::array<Clip, StateCount> m_AllAnimationStates; // this object's copies
    engine::Ref<engine::Animation> m_Animation;
    engine::Ref<engine::Button> m_Button;
    engine::Ref<AudioSourceInfo> m_releasedAudioSourceInfo;
    DUVAnimationEnum m_CurState = DUVAnimationEnum::None;
    bool m_isClick = false;
    Call m_onDisabled, m_clickBack;
};

} // namespace client
