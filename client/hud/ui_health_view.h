#pragma once
#include <functional>
#include <vector>

#include "engine/ui/graphic.h"
#include "lockstep/frame/handles.h"

// The health bars of everything that has health in the battle. A panel only sets the entity; the bar reads its values
// in each frame.
namespace engine {
struct Image;
struct Sprite;
class Animation;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class UIHealthPoint;

// The marks of a health bar: one for each `step` of health.
struct HealthMarks : engine::Graphic {
    float step = 250, skew = 0.3f, notch = 3;
    engine::Color color, notchColor;
    void Draw(engine::DrawState& state) override;
};

// Shows the health lost by a single hit for a moment, next to the current end of the bar.
class UIHealthShowHarmView : public engine::Component {
  public:
    float harmBarLength = 134; // length of a full bar
    float showHarmBarMaxLength = 100, showHarmBarMinLength = 20;
    Ref<engine::Animation> showHarmBarAn;
    Ref<Object> showHarmBarImg;

    // callback: called after the animation.
    void InitAc(std::function<void()> callback) { m_callback = std::move(callback); }
    void ShowHarmBar(float targetValue, float value, float total);
    void HideHarmBar();

  private:
    std::function<void()> m_callback;
    bool m_isShown = false;
};

// Health, regenerating health and armour in one bar. A second bar behind it shows recent losses and shrinks to the
// current value.
class UIHealthView : public engine::Component {
  public:
    float amountRadio = 15;            // smoothing rate of the bar, per second
    float lowHealthEffectValue = 0.3f; // share of the total below which lowHealthEffectNode shows
    Ref<engine::Image> healthBar, replyHealthBar, baseArmorBar, harmBar;
    Ref<Object> lowHealthEffectNode;
    Ref<UIHealthShowHarmView> showHarmView; // template

    void InitEntity(lockstep::EntityHandle entity, bool force); // force: resets the bar even for the same entity
    void ChangeHealthImg(const engine::Sprite* sprite);

    void OnEnable() override { m_entity = {}; }
    void OnFrame() override;

  private:
    struct Layers {
        float Health = 0, Reply = 0, Armor = 0;
        float Sum() const { return Health + Reply + Armor; }
    };
    bool UpdateTargetValue(); // false: the entity is gone
    void Follow();
    void Draw();
    void ShowHarmBar(float before);
    void HideAllHarmBar();
    UIHealthPoint* Points();

    lockstep::EntityHandle m_entity;
    Layers m_target, m_current, m_max;
    float m_total = 0, m_harmTarget = 0, m_harm = 0;
    Ref<UIHealthPoint> m_points;
    std::vector<Ref<UIHealthShowHarmView>> _showHarmViews, _hideHarmViews;
};

// The health bar of a knocked-down player.
class UIFallHealthView : public engine::Component {
  public:
    float healthMaxWidth = 128, amountRadio = 3;
    Ref<Object> healthBar;

    void InitEntity(lockstep::EntityHandle entity, bool force);
    void OnEnable() override { m_entity = {}; }
    void OnFrame() override;

  private:
    bool UpdateTargetValue();
    lockstep::EntityHandle m_entity;
    float m_total = 0, m_target = 0, m_current = 0;
};

} // namespace client
