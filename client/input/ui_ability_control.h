#pragma once
#include "client/input/stick_control.h"
#include "common/lasting.h"
#include "lockstep/math/vector.h"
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

// The stick that aims and casts the hero's ability, with its wait and charges.
class UIAbilityControl : public StickControl {
  public:
    static inline Ref<UIAbilityControl> Instance;
    static inline auto& JoystickAxis =
        common::PerBattle<vec2>(); // the aim as the indicator shows it; zero while nobody aims

    Ref<Object> cancelNode, backgroundImg, downHideNode, layerNode, layerBgImg, maxLayerBgImg;
    Ref<engine::Image> iconImg, cdImg, cd2Img, layerImg, thumb1Img, thumb2Img;
    Ref<engine::Text> layerText;
    Ref<ImageEffect> an1, an2;
    float joystickDefaultRadius = 100;
    Ref<engine::Group> canvasGroup;
    float canvasAlpha = 0.7f;

    bool IsDown = false;
    vec2 Axis() const; // of a cast now
    void SetJoystickRadius(float radius);
    void Spell();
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
    void CheckCondition(sim::Frame& frame, vec2 aim);
    void ShowCancel(bool isOn);
    void ShowThumbs(bool isShown);
    void TakeAbility(int id);
    float Range() const; // as far as it reaches now
    void UpdateCooldown(sim::Frame& frame, const sim::AbilityContainer& ability, lockstep::EntityHandle entity);

    vec2 m_axis{0}, m_coDir{0};
    lockstep::FixedVector3 m_forward;
    bool m_canUse = false, m_cdLimit = false, m_layerLimit = false, m_isDisabledIcon = false;
    int m_abilityId = 0, m_lastLayer = -1, m_curLayer = -1;
    float m_lastJd = 1;
    sim::AbilityData m_abilityData; // copies: this outlives a battle's tables
    sim::IndicatorData m_indicatorData;
};

} // namespace client
