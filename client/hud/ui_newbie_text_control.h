#pragma once
#include <functional>
#include <glm/vec3.hpp>

#include "engine/ui/pointer.h"

// The text box of the lessons. It is above all other panels until the player closes it, and can highlight a place or a
// button. Closing it sends the text's id to the battle's graphs.
namespace engine {
struct Button;
struct Canvas;
class Animation;
} // namespace engine
namespace client {

class DuvText;
struct ButtonEx;
using engine::Object, engine::Ref;

class UINewbieTextControl : public engine::Component, public engine::Draggable {
  public:
    static inline Ref<UINewbieTextControl> Instance;

    Ref<DuvText> title, text;
    Ref<Object> bg;
    Ref<engine::Animation> tipAni;
    Ref<Object> tmp; // parent of objects that show above the mask
    Ref<Object> highLightHand;
    Ref<ButtonEx> highLight;
    Ref<Object> continueTip;
    Ref<engine::Button> mask;
    float delayTime = 1.2f; // seconds before the box can be closed
    bool targetOverrideSorting = false;

    void UpdateNewBieTxt(int32_t index, bool needPause); // index below 1: hides the box
    void EnableMaskClick(bool isEnabled);
    void Close();
    void OnMaskClick();

    // Shows a text and highlights a position in the world, which may move.
    static void ShowAt(std::function<glm::vec3()> place, int32_t id);
    // Shows a text and raises a UI object above the mask. The callback is called by a tap anywhere.
    static void ShowAt(Object& target, int32_t id, std::function<void()> callback, bool highlight);
    // Shows a text and highlights a button, which a tap on the highlight presses. maskClick: other taps close the box.
    static void ShowAt(engine::Button& target, int32_t id, bool maskClick);
    // Shows a text and pauses the battle until a tap on the highlighted UI object, which calls the callback.
    static void ShowAt(Object& target, int32_t id, std::function<void()> callback);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;
    void OnBeginDrag(engine::Pointer&) override { m_isPushed = true; }
    void OnEndDrag(engine::Pointer&) override { m_isPushed = false; }

  private:
    void Begin(bool hasHighlight, bool hasHand, bool blocks);
    void Lift(Object& target, engine::Keep keep);
    void FollowPlace();
    void Raise(float units);
    void PutBack(); // returns the lifted object to its parent, and removes the click handlers
    bool CanClose() const { return m_showTime >= delayTime; }

    float m_showTime = 0;
    bool m_enableMaskClick = false, m_isContinueShown = false;
    bool m_isPushed = false;            // a finger pushes at the box or its mask
    glm::vec2 m_moveAxis{0};            // of the player's hero when the text was shown
    std::function<glm::vec3()> m_place; // highlighted position in the world; empty: none
    float m_raised = 0;                 // units by which the box is moved up
    Ref<Object> m_target, m_parent;
    int m_index = 0;
    Ref<engine::Canvas> m_canvas;
};

} // namespace client
