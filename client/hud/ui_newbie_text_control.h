#pragma once
#include <functional>
#include <glm/vec3.hpp>

#include "engine/scene/object.h"

// What a lesson says, over all else until the player has read it. It can show where to look or press. The battle's
// graphs hear which text was put away.
namespace engine {
struct Button;
struct Canvas;
class Animation;
} // namespace engine
namespace client {

class DuvText;
struct ButtonEx;
using engine::Object, engine::Ref;

class UINewbieTextControl : public engine::Component {
  public:
    static inline Ref<UINewbieTextControl> Instance;

    Ref<DuvText> title, text;
    Ref<Object> bg;
    Ref<engine::Animation> tipAni;
    Ref<Object> tmp; // holds what shall show above the mask
    Ref<Object> highLightHand;
    Ref<ButtonEx> highLight;
    Ref<Object> continueTip;
    Ref<engine::Button> mask;
    float delayTime = 1.2f; // seconds in which it can't be put away
    bool targetOverrideSorting = false;

    void UpdateNewBieTxt(int32_t index, bool needPause); // below 1: it goes
    void EnableMaskClick(bool isEnabled);
    void Close();
    void OnMaskClick();

    // Over something in the world, wherever it goes; over a part of the display; over a button, which a press then
    // presses.
    static void ShowAt(std::function<glm::vec3()> place, int32_t id);
    static void ShowAt(Object& target, int32_t id, std::function<void()> callback, bool highlight);
    static void ShowAt(engine::Button& target, int32_t id, bool maskClick);
    static void ShowAt(Object& target, int32_t id, std::function<void()> callback); // the battle waits

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    void Begin(bool hasHighlight, bool hasHand, bool blocks);
    void Lift(Object& target, engine::Keep keep);
    void FollowPlace();
    void Raise(float units);
    void PutBack(); // what was lifted, and nobody listens to presses any more
    bool CanClose() const { return m_showTime >= delayTime; }

    float m_showTime = 0;
    bool m_enableMaskClick = false, m_isContinueShown = false;
    std::function<glm::vec3()> m_place; // in the world; empty: it points at nothing there
    float m_raised = 0;                 // the box, over its usual place
    Ref<Object> m_target, m_parent;
    int m_index = 0;
    Ref<engine::Canvas> m_canvas;
};

} // namespace client
