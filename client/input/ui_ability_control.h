#pragma once
#include "client/input/aimed_stick.h"
#include "common/lifetimes.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/indicator_config.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
struct AbilityContainer;
} // namespace sim
namespace client {

class ImageEffect;

// The stick that aims and casts the hero's ability, with its cooldown and charges.
class UIAbilityControl : public AimedStick {
  public:
    UIAbilityControl() : AimedStick(JoystickAxis) {}
    static inline Ref<UIAbilityControl> Instance;
    static inline auto& JoystickAxis = common::PerBattle<vec2>(); // aim shown by the indicator; zero while not aiming

    Ref<Object> layerNode, layerBgImg, maxLayerBgImg;
    Ref<engine::Image> cdImg, cd2Img, layerImg, thumb1Img, thumb2Img;
    Ref<engine::Text> layerText;
    Ref<ImageEffect> an1, an2;
    float joystickDefaultRadius = 100;

    vec2 Axis() override;
    vec2 HeldAxis() override { return m_axis; } // the automatic target is only chosen when the ability is cast
    void SetJoystickRadius(float radius);
    void Spell();
    float Reach() const override;

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    vec2 Aimed(vec2 axis) const override { return m_abilityData.Directional ? Normalized(axis) : axis; }
    void FindAim(sim::Frame& frame, vec2 aim) override;
    void Use(vec2 axis, bool isTap) override;
    void WriteHeld(int slot, bool isHeld) const override;
    void ShowCancel(bool isOn) override;
    void ShowThumbs(bool isShown) override;
    void TakeAbility(int id);
    float Range() const; // current range in world units
    void UpdateCooldown(sim::Frame& frame, const sim::AbilityContainer& ability, lockstep::EntityHandle entity);

    bool m_cdLimit = false, m_layerLimit = false, m_isDisabledIcon = false;
    int m_abilityId = 0, m_lastLayer = -1, m_curLayer = -1;
    float m_lastJd = 1;
    sim::AbilityData m_abilityData; // copies, as this panel outlives the battle's tables
    sim::IndicatorData m_indicatorData;
};

} // namespace client
