#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Draws a sprite. Boxes fill any rectangle; icons keep their proportions.
struct Image : Graphic {
    std::string sprite = "White"; // empty: a plain box
    Color color;
    float fillAmount = 1; // clamped to 0..1
    Fill fillMethod = Fill::All;
    bool keepAspect = true;
    float outline = 0; // width of the outline, only for icons
    Color outlineColor{10, 14, 24, 255};
    float skew = 0;             // horizontal offset of the top edge, in units
    std::string OverrideSprite; // replaces `sprite` unless empty
    std::string StateSprite;    // set by a Button on the same object: pressed or disabled

    const Sprite& ActiveSprite();
    void SetNativeSize(); // uses the sprite's original size; no effect for boxes
    void Draw(DrawState& state) override;

  private:
    const Sprite* m_shown = nullptr;
};

// Draws a texture made by code: a camera's image, a map, a video.
struct RawImage : Graphic {
    std::string texture; // a name registered by Sprites::Add
    vec4 uv{0, 0, 1, 1}; // left, bottom, right, top
    float radius = 0;
    Color color;
    TexturePtr Texture; // overrides the name

    void Draw(DrawState& state) override;
};

// Rotates its object as a loading indicator.
struct Spinner : Graphic {
    float speed = 300; // degrees per second
    void Adapt() override;
};

} // namespace engine
