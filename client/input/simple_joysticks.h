#pragma once
#include "common/event.h"
#include "engine/ui/pointer.h"

// Joysticks with simpler rules than Joystick, for layouts that need them. Positions are in UI units.
namespace engine {
class Animation;
}
namespace client {
using engine::Object, engine::Ref, engine::Pointer;

// The base class: the thumb follows the finger and returns to its resting position after the press.
class SimpleJoystick : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    using vec2 = glm::vec2;
    Ref<engine::Animation> an; // played on release
    Ref<Object> background, thumb, cancelImage;
    vec2 Axis{0};
    bool IsDown = false;
    float DragThreshold() const override { return 0; }
    void OnDisable() override { OnEnable(); }

  protected:
    vec2 Towards(vec2 at, vec2 middle); // returns the axis and moves the thumb
    void PlaceAt(vec2 at);              // moves background and thumb
    void Rest();
    void SetAlpha(float alpha);
    vec2 m_originPosition{0}, m_downPos{0};
    float m_movableRadius = 1;
    float m_moveDistance = 0; // since the press, in multiples of the radius; the release adds UI units
};

// Aims. Releasing it over the cancel area cancels the action.
class AttackJoystick : public SimpleJoystick {
  public:
    Ref<Object> cancelTran;
    float moveThreshold = 0;
    common::Event<vec2> onTouchBegin, onTouchMove;
    common::Event<vec2, bool> onTouchEnd; // axis, whether cancelled
    void OnAwake() override;
    void OnEnable() override;
    void OnPointerDown(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;

  private:
    void ShowCancel(bool isShown);
    void Update(vec2 at);
};

// Measures from its resting position. If dragging is disabled, it reports whether the release was outside the thumb.
class GeneralJoystick : public SimpleJoystick {
  public:
    float moveThreshold = 0;
    common::Event<vec2> onTouchBegin, onTouchMove;
    common::Event<vec2, bool> onTouchEnd; // axis, whether released outside
    void SetDragState(bool canDrag) { m_canDrag = canDrag; }
    void OnAwake() override;
    void OnEnable() override;
    void OnPointerDown(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;

  private:
    void Update(vec2 at);
    float m_thumbRadius = 0;
    bool m_canDrag = true;
};

// Its centre is where it is pressed.
class MovableJoystick : public SimpleJoystick {
  public:
    common::Event<vec2> onTouchBegin, onTouchMove, onTouchEnd; // with the axis; with the position; with the position
    void OnAwake() override;
    void OnEnable() override;
    void OnPointerDown(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;
};

} // namespace client
