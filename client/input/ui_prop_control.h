#pragma once
#include "client/input/aimed_stick.h"
#include "common/lifetimes.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
struct TacticalPropData;
}
namespace client {

class ImageEffect;

// The stick that aims and uses the tactical prop, with the prop's icon, remaining uses and cooldown.
class UIPropControl : public AimedStick {
  public:
    UIPropControl() : AimedStick(JoystickAxis) {}
    static inline Ref<UIPropControl> Instance;
    static inline auto& JoystickAxis = common::PerBattle<vec2>(); // aim shown by the indicator; zero while not aiming

    Ref<Object> valNode;
    Ref<engine::Image> defaultIconImg, progressImg;
    Ref<engine::Text> numText;
    Ref<ImageEffect> an;

    int propId = 0;       // held by the followed character; 0: none
    vec2 Axis() override; // also updates the target
    void ThrowingProp();
    float Reach() const override;

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    bool IsAvailable() const override { return propId > 0; }
    vec2 Aimed(vec2 axis) const override;
    void FindAim(sim::Frame& frame, vec2 aim) override;
    void Use(vec2 axis, bool isTap) override;
    void WriteHeld(int slot, bool isHeld) const override;
    void ShowCancel(bool isOn) override;
    vec2 CheckCondition(sim::Frame& frame, lockstep::EntityHandle entity, vec2 aim);
    void UpdateProp(sim::Frame& frame, lockstep::EntityHandle entity);
    // Returns whether the prop can be used.
    bool UpdateCooldown(sim::Frame& frame, lockstep::EntityHandle entity, int need);
    const sim::TacticalPropData& Data() const;

    int m_lastPropId = -1, m_curPropCount = -1;
};

} // namespace client
