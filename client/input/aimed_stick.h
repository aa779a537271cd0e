#pragma once
#include "client/input/stick_control.h"
#include "lockstep/math/vector.h"

// A stick that aims one use: of the hero's ability, or of the prop that he carries. Both answer the finger alike; what
// is used, where it would go and how it is sent, each says itself.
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
    virtual vec2 Axis() = 0; // of a use now

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  protected:
    explicit AimedStick(vec2& shownAim) : m_shownAim(shownAim) {}

    virtual bool IsThere() const { return true; }             // there is something to use
    virtual vec2 Aimed(vec2 axis) const = 0;                  // without its length, where that says nothing
    virtual void FindAim(sim::Frame& frame, vec2 aim) = 0;    // where a use would go
    virtual void Use(vec2 axis, bool isTap) = 0;              // the finger has left the stick
    virtual void TellHeld(int slot, bool isHeld) const = 0;   // to the player's input
    virtual void ShowCancel(bool isOn) = 0;                   // what lies around the stick while it aims
    virtual void ShowThumbs([[maybe_unused]] bool isShown) {} // on a stick at rest

    vec2 m_axis{0}, m_coDir{0};
    lockstep::FixedVector3 m_forward;
    bool m_canUse = false;

  private:
    void OnTouch(vec2 axis, bool isCancel);
    void OnRelease(vec2 origin, vec2 axis, bool isCancel, bool isTap);
    void OnReset(vec2 origin);
    void ShowAtRest(vec2 origin);

    vec2& m_shownAim; // as the indicator shows it; zero while nobody aims
};

} // namespace client
