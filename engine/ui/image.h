#pragma once
#include "engine/ui/graphic.h"

namespace engine {

// Shows a sprite. Its rectangle may be any; icons keep their proportions.
struct Image : Graphic {
    std::string sprite = "White"; // none: a plain box
    Color color;
    float fillAmount = 1; // what is below 0 or above 1 is drawn as that
    Fill fillMethod = Fill::All;
    bool keepAspect = true;
    float outline = 0; // a rim for icons
    Color outlineColor{10, 14, 24, 255};
    float skew = 0;             // the top edge stands that far to the right
    std::string OverrideSprite; // shown instead while it isn't empty
    std::string StateSprite;    // set by a button beside it: pressed, disabled

    const Sprite& ActiveSprite();
    void SetNativeSize(); // the sprite's own; a box has none
    void Draw(DrawState& state) override;

  private:
    const Sprite* m_shown = nullptr;
};

// Shows a picture that code made: what a camera drew, a map, a film.
struct RawImage : Graphic {
    std::string texture; // one that Sprites::Add has named
    vec4 uv{0, 0, 1, 1}; // left, bottom, right, top
    float radius = 0;
    Color color;
    TexturePtr Texture; // wins over the name

    void Draw(DrawState& state) override;
};

// Turns its object for as long as it shows: something is on its way.
struct Spinner : Graphic {
    float speed = 300; // degrees each second
    void Adapt() override;
};

} // namespace engine
