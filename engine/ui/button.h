#pragma once
#include "engine/reflect/kind.h"
#include "engine/scene/ui_event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace engine {

struct SoundClip;

// A clickable area. Raises onClick when it is pressed and released.
struct Button : Graphic, Pressable {
    UIEvent<> onClick;
    bool interactable = true; // false: drawn faded, and consumes presses without reacting
    bool clicksItself = true; // false: other code raises onClick, for example after an animation
    float rest = 0.3f; // seconds after a click during which further clicks are ignored, against accidental double taps
    float longestPress = 0; // seconds; a finger that rests for longer doesn't click. 0: no limit
    float pressScale = 0.94f;
    float disabledAlpha = 0.45f;
    std::string pressedSprite, disabledSprite; // for the Image on the same object; empty: unchanged
    Asset<SoundClip> sound;                    // unset: DefaultSound
    static inline std::string DefaultSound;

    bool IsInteractable() const; // false also if a Group above isn't interactable
    bool IsDown() const { return m_isDown; }
    virtual void Click() { onClick.Raise(); } // called after a press; other code can call it, too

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
    float m_press = 0; // progress of the press animation, 0 to 1
};

} // namespace engine
