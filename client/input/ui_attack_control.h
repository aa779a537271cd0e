#pragma once
#include <string>

#include "client/input/touch_aim_assist.h"
#include "client/input/weapon_buttons.h"
#include "lockstep/math/vector.h"

namespace engine {
class Animation;
} // namespace engine
namespace client {

// The attack stick, which aims and fires the weapon in hand.
class UIAttackControl : public WeaponButtons {
  public:
    static inline Ref<UIAttackControl> Instance;

    Ref<Object> cancelNode, back2Node;
    Ref<engine::Animation> an;
    bool singleDownInAim = true;  // without a drag or a visible enemy, single-shot weapons aim straight ahead
    int singleCorrectNum = 2;     // earlier samples that are checked for a slip while the finger lifts
    float singleCorrectAngle = 5; // degrees; larger turns count as intended

    bool IsDown() const { return m_isDown; }
    bool IsCancel = true;                   // whether a release would fire nothing
    lockstep::FixedVector2 GetAxis() const; // unit length, or zero
    vec2 IndicatorDirection() const;
    static bool IsPenetrateWall();
    lockstep::EntityHandle LastAutoAimTarget() const { return m_dragAssist.Target(); }

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    void OnTouchBegin(vec2 at, vec2 axis);
    void OnTouchMove(vec2 thumb, vec2 axis, bool isCancel);
    void OnTouchEnd(vec2 origin, bool isCancel);
    void OnClickJoystick(vec2 origin, vec2 axis, bool isCancel);
    void OnReset(vec2 origin);
    void Lift(vec2 origin, bool isCancel); // common part of OnTouchEnd and OnClickJoystick
    void WriteInput(sim::Frame& frame);
    vec2 CorrectAxis(sim::Frame& frame) const;
    void SingleAttack(sim::Frame& frame);
    bool IsSingle(sim::Frame& frame) const;
    void ShowCancel(bool isOn);
    void ClearInput();

    vec2 m_joystickAxis{0};
    DragAssist m_dragAssist;
    SlipGuard m_slipGuard;
    int m_writtenTick = -1; // LocalInput::InputFrame when the press was first written to the input; -1: not yet
    bool m_isTap = false;   // released, but not yet read by a tick
    bool m_isDown = false;
};

} // namespace client
