#pragma once
#include "client/input/stick_control.h"
#include "common/lasting.h"
#include "lockstep/math/vector.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
struct TacticalPropData;
}
namespace client {

class ImageEffect;

// The stick that aims and uses the tactical prop: what it is, how often it can still be used, and the wait between.
class UIPropControl : public StickControl {
  public:
    static inline Ref<UIPropControl> Instance;
    static inline auto& JoystickAxis =
        common::PerBattle<vec2>(); // the aim as the indicator shows it; zero while nobody aims

    Ref<Object> cancelNode, backgroundImg, downHideNode, valNode;
    Ref<engine::Image> iconImg, defaultIconImg, progressImg;
    Ref<engine::Text> numText;
    Ref<ImageEffect> an;
    Ref<engine::Group> canvasGroup;
    float canvasAlpha = 0.7f;

    int propId = 0; // in the followed character's hand; 0: none
    bool IsDown = false;
    vec2 Axis(); // of a use now; checks the aim anew
    void ThrowingProp();
    float Reach() const override;

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;
    void OnUpdateView(SimGame& game) override;

  private:
    void OnTouch(vec2 axis, bool isCancel);
    void OnRelease(vec2 origin, vec2 axis, bool isCancel);
    void OnReset(vec2 origin);
    vec2 CheckCondition(sim::Frame& frame, lockstep::EntityHandle entity, vec2 aim);
    void ShowCancel(bool isOn);
    void UpdateProp(sim::Frame& frame, lockstep::EntityHandle entity);
    bool UpdateCooldown(sim::Frame& frame, lockstep::EntityHandle entity, int need); // true: it can be used
    const sim::TacticalPropData& Data() const;
    vec2 Aimed(vec2 axis) const;

    vec2 m_axis{0}, m_coDir{0};
    lockstep::FixedVector3 m_forward;
    bool m_canUse = false;
    int m_lastPropId = -1, m_curPropCount = -1;
};

} // namespace client
