#pragma once
#include <functional>
#include <vector>

#include "engine/ui/graphic.h"
#include "lockstep/frame/handles.h"

// The health of what stands in the battle. Whoever shows a bar only tells it whose health it is; the bar reads the rest
// in each frame.
namespace engine {
struct Image;
struct Sprite;
class Animation;
} // namespace engine
namespace client {

using namespace engine;
class UIHealthPoint;

// The marks of a health bar, one for each so much health.
struct HealthMarks : Graphic {
    float step = 250, skew = 0.3f, notch = 3;
    Color color, notchColor;
    void Draw(DrawState& state) override;
};

// What one blow took away, for a moment, where the bar ends now.
class UIHealthShowHarmView : public Component {
  public:
    float harmBarLength = 134; // of a full bar
    float showHarmBarMaxLength = 100, showHarmBarMinLength = 20;
    Ref<engine::Animation> showHarmBarAn;
    Ref<Object> showHarmBarImg;

    void InitAc(std::function<void()> callback) { m_callback = std::move(callback); } // when it has gone
    void ShowHarmBar(float targetValue, float value, float total);
    void HideHarmBar();

  private:
    std::function<void()> m_callback;
    bool m_isShown = false;
};

// Health, then the reserve that grows back, then armour, in one bar. Behind them what was lost shrinks after them.
class UIHealthView : public Component {
  public:
    float amountRadio = 15;            // how fast the bar follows
    float lowHealthEffectValue = 0.3f; // share of all below which it alarms
    Ref<Image> healthBar, replyHealthBar, baseArmorBar, harmBar;
    Ref<Object> lowHealthEffectNode;
    Ref<UIHealthShowHarmView> showHarmView; // to be copied

    void InitEntity(lockstep::EntityHandle entity, bool force); // force: at once to its values
    void ChangeHealthImg(const Sprite* sprite);

    void OnEnable() override { m_entity = {}; }
    void OnFrame() override;

  private:
    struct Layers {
        float Health = 0, Reply = 0, Armor = 0;
        float Sum() const { return Health + Reply + Armor; }
    };
    bool UpdateTargetValue(); // false: it is gone
    void Follow();
    void Draw();
    void ShowHarmBar(float before);
    void HideAllHarmBar();
    UIHealthPoint* Points();

    lockstep::EntityHandle m_entity;
    Layers m_target, m_current, m_most;
    float m_total = 0, m_harmTarget = 0, m_harm = 0;
    Ref<UIHealthPoint> m_points;
    std::vector<Ref<UIHealthShowHarmView>> _showHarmViews, _hideHarmViews;
};

// What keeps a downed player alive.
class UIFallHealthView : public Component {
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
