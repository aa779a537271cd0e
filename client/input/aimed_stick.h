#pragma once
#include "client/input/stick_control.h"
#include "lockstep/math/vector.h"

// Base class of the sticks that aim the hero's ability or tactical prop. It handles the touches; the derived classes
// define what is used, where it would go and which command is sent.
namespace engine {
struct Image;
} // namespace engine
namespace client {

class AimedStick : public StickControl {
  public:
    Ref<Object> cancelNode, backgroundImg, downHideNode;
    Ref<engine::Image> iconImg;
    Ref<engine::Group> canvasGroup;
    float canvasAlpha = 0.7f;

    bool IsDown = false;
    virtual vec2 Axis() = 0;                   // the aim if the action were used now
    virtual vec2 HeldAxis() { return Axis(); } // sent with the player's input while the stick is held

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  protected:
    explicit AimedStick(vec2& shownAim) : m_shownAim(shownAim) {}

    virtual bool IsAvailable() const { return true; }        // whether there is something to use
    virtual vec2 Aimed(vec2 axis) const = 0;                 // normalized if only the direction counts
    virtual void FindAim(sim::Frame& frame, vec2 aim) = 0;   // finds the target of the action
    virtual void Use(vec2 axis, bool isTap) = 0;             // called on release, unless the player cancels
    virtual void WriteHeld(int slot, bool isHeld) const = 0; // to the player's input
    virtual void ShowCancel(bool isOn) = 0; // the cancel area and the background, while the player aims
    virtual void ShowThumbs([[maybe_unused]] bool isShown) {} // images of the resting thumb

    vec2 m_axis{0}, m_coDir{0};
    lockstep::FixedVector3 m_forward;
    bool m_canUse = false;

  private:
    void OnTouch(vec2 axis, bool isCancel);
    void OnRelease(vec2 origin, vec2 axis, bool isCancel, bool isTap);
    void OnReset(vec2 origin);
    void ShowAtRest(vec2 origin);

    vec2& m_shownAim; // as the indicator shows it; zero while the player doesn't aim
};

} // namespace client
