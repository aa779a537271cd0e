#pragma once
#include "engine/scene/object.h"
#include "engine/scene/ui_event.h"
#include "engine/ui/pointer.h"

namespace client {

// Raises events for presses, long presses, drags, clicks and releases on its object.
class CcButton : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    float time = 1; // seconds until a press counts as long
    engine::UIEvent<> onPressEvent, onClickEvent, onLongPressEvent, onDragEvent;
    engine::UIEvent<bool, bool> onReleaseEvent; // whether it was a long press, and whether it ended outside the object

    void OnAwake() override;
    void OnEnable() override { Reset(); }
    void OnDisable() override { Reset(); }
    void OnFrame() override;
    void OnPointerDown(engine::Pointer& pointer) override;
    void OnPointerUp(engine::Pointer& pointer) override;
    void OnDrag(engine::Pointer& pointer) override;

  private:
    void Reset();
    float m_tempTime = -1; // seconds since the press; -1: not pressed
    bool m_isLongPress = false;
    glm::vec2 m_size{0};
};

} // namespace client
