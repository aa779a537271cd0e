#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/texture.h"
#include "engine/ui/quad.h"
#include "engine/ui/shape.h"

// Named sprites for images: boxes that adapt to any rectangle, icons, and textures made by code, such as a map or a
// rendered hero. Boxes and icons are defined in content/UI/Look.json.
namespace engine {

struct SpriteLayer { // drawn from the first to the last
    QuadKind Kind = QuadKind::Box;
    vec4 Inset{0};  // left, top, right, bottom; negative values extend beyond the rectangle
    vec4 Radius{0}; // of the four corners; negative: bevelled
    float Skew = 0, Border = 0, Soft = 0, Period = 0;
    bool Glow = false, Tint = true; // Glow: additive blending; Tint: multiplied by the image's colour
    Color Top, Bottom, Edge{0, 0, 0, 0};
    std::shared_ptr<Shape> Picture; // only for icons
};

struct Sprite {
    std::string Name;
    std::vector<SpriteLayer> Layers;
    vec2 Size{0}; // original size; 0: a box, which fits any size
    bool IsIcon = false;
    TexturePtr Texture;  // only for pictures
    vec4 Uv{0, 0, 1, 1}; // part of the texture: left, bottom, right, top
    vec4 Border{0};      // 9-slice margins, in pixels: left, bottom, right, top
};

namespace Sprites {
const Sprite* Find(std::string_view name); // null: no sprite of that name
// A missing sprite is logged and replaced by a placeholder; an empty name is a plain box.
const Sprite& Get(std::string_view name);
// Adds or replaces a sprite. The texture has premultiplied alpha, as camera images do.
void Add(std::string_view name, TexturePtr picture, vec4 uv = {0, 0, 1, 1});
// Loads a sprite from a file name ("UI/Maps/Harbour.png") on first use. Set by engine/assets.
extern const Sprite* (*ReadFile)(std::string_view name);
} // namespace Sprites

// Reads content/UI/Look.json: palette, boxes, icons, fonts. Done automatically when a sprite or glyph is first needed;
// call it before reading the first template, which may refer to colours by name.
void LoadLook();

} // namespace engine
