#pragma once
#include "client/input/aimed_stick.h"
#include "common/lasting.h"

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
class UIPropControl : public AimedStick {
  public:
    UIPropControl() : AimedStick(JoystickAxis) {}
    static inline Ref<UIPropControl> Instance;
    static inline auto& JoystickAxis =
        common::PerBattle<vec2>(); // the aim as the indicator shows it; zero while nobody aims

    Ref<Object> valNode;
    Ref<engine::Image> defaultIconImg, progressImg;
    Ref<engine::Text> numText;
    Ref<ImageEffect> an;

    int propId = 0;       // in the followed character's hand; 0: none
    vec2 Axis() override; // checks the aim anew
    void ThrowingProp();
    float Reach() const override;

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    bool IsThere() const override { return propId > 0; }
    vec2 Aimed(vec2 axis) const override;
    void FindAim(sim::Frame& frame, vec2 aim) override;
    void Use(vec2 axis, bool isTap) override;
    void TellHeld(int slot, bool isHeld) const override;
    void ShowCancel(bool isOn) override;
    vec2 CheckCondition(sim::Frame& frame, lockstep::EntityHandle entity, vec2 aim);
    void UpdateProp(sim::Frame& frame, lockstep::EntityHandle entity);
    bool UpdateCooldown(sim::Frame& frame, lockstep::EntityHandle entity, int need); // true: it can be used
    const sim::TacticalPropData& Data() const;

    int m_lastPropId = -1, m_curPropCount = -1;
};

} // namespace client
