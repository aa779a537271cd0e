#pragma once
#include "engine/reflect/kind.h"
#include "engine/scene/ui_event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

struct SoundClip;

// Raises an event when it is pressed and let go.
struct Button : Graphic, Pressable {
    UIEvent<> onClick;
    bool interactable = true; // false: it looks faded, and takes presses without doing anything
    bool clicksItself = true; // false: somebody else raises onClick, for example after an animation
    float rest = 0.3f;        // seconds after a click in which it takes no other: a second quick tap is a slip
    float pressScale = 0.94f;
    float disabledAlpha = 0.45f;
    std::string pressedSprite, disabledSprite; // for the image beside it; none: unchanged
    Asset<SoundClip> sound;                    // none: the usual one
    static inline std::string UsualSound;

    bool IsInteractable() const; // it and all groups above
    bool IsDown() const { return m_isDown; }
    virtual void Click() { onClick.Raise(); } // as if it had been pressed

    void Adapt() override;
    void Enter(DrawState& state) override;
    void OnPointerDown(Pointer& pointer) override;
    void OnPointerUp(Pointer& pointer) override;
    void OnPointerClick(Pointer& pointer) override;
    void OnDisable() override;
    float ShownScale() const override { return 1 + (pressScale - 1) * m_press; }

  private:
    bool m_isDown = false, m_wasDown = false;
    double m_restsUntil = 0;
    float m_press = 0; // 0 to 1, eased
};

} // namespace engine
