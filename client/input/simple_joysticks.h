#pragma once
#include "common/event.h"
#include "engine/ui/pointer.h"

// Sticks with simpler rules than Joystick's, for layouts that want them. Places are in their own units.
namespace engine {
class Animation;
}
namespace client {
using engine::Object, engine::Ref, engine::Pointer;

// What they share: a thumb that goes with the finger, and a press that ends at rest.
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
    vec2 Towards(vec2 at, vec2 middle); // the axis; the thumb goes there
    void PlaceAt(vec2 at);              // background and thumb
    void Rest();
    void SetAlpha(float alpha);
    vec2 m_originPosition{0}, m_downPos{0};
    float m_movableRadius = 1;
    float m_moveDistance = 0; // since the press, in radii
};

// Aims; let go over the cancel area, nothing comes of it.
class AttackJoystick : public SimpleJoystick {
  public:
    Ref<Object> cancelTran;
    float moveThreshold = 0;
    common::Event<vec2> onTouchBegin, onTouchMove;
    common::Event<vec2, bool> onTouchEnd; // axis, called off
    void OnAwake() override;
    void OnEnable() override;
    void OnPointerDown(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;

  private:
    void ShowCancel(bool isShown);
    void Update(vec2 at);
};

// Measured from where it rests; may be fixed, and then tells whether it was left.
class GeneralJoystick : public SimpleJoystick {
  public:
    float moveThreshold = 0;
    common::Event<vec2> onTouchBegin, onTouchMove;
    common::Event<vec2, bool> onTouchEnd; // axis, released outside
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

// Begins wherever it is pressed.
class MovableJoystick : public SimpleJoystick {
  public:
    common::Event<vec2> onTouchBegin, onTouchMove, onTouchEnd; // axis; place; place
    void OnAwake() override;
    void OnEnable() override;
    void OnPointerDown(Pointer& pointer) override;
    void OnDrag(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;
};

} // namespace client
