#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/texture.h"
#include "engine/ui/quad.h"
#include "engine/ui/shape.h"

// What images show, by name: boxes that fit themselves to any rectangle, icons, and pictures that code has made, such
// as a map or a rendered hero. Boxes and icons are text: content/UI/Look.json.
namespace engine {

struct SpriteLayer { // from the bottom up
    QuadKind Kind = QuadKind::Box;
    vec4 Inset{0};  // left, top, right, bottom; negative grows
    vec4 Radius{0}; // the four corners; negative cuts them
    float Skew = 0, Border = 0, Soft = 0, Period = 0;
    bool Glow = false, Tint = true; // adds light; takes the image's colour
    Color Top, Bottom, Edge{0, 0, 0, 0};
    std::shared_ptr<Shape> Picture; // of an icon
};

struct Sprite {
    std::string Name;
    std::vector<SpriteLayer> Layers;
    vec2 Size{0}; // as it was drawn; 0: a box, at home in any size
    bool IsIcon = false;
    TexturePtr Texture;  // of a picture
    vec4 Uv{0, 0, 1, 1}; // its part of the texture: left, bottom, right, top
    vec4 Border{0};      // of it what doesn't stretch, in pixels: left, bottom, right, top
};

namespace Sprites {
const Sprite* Find(std::string_view name); // null: none of that name
// A missing one is a plain stand-in, and a line in the log; no name is a plain box.
const Sprite& Get(std::string_view name);
// Replaces one of that name. The picture's colours have their alpha in them, as cameras draw them.
void Add(std::string_view name, TexturePtr picture, vec4 uv = {0, 0, 1, 1});
// How a name that is a file ("UI/Maps/Harbour.png") becomes a picture at its first use; the assets' room says it.
extern const Sprite* (*ReadFile)(std::string_view name);
} // namespace Sprites

// Reads content/UI/Look.json: palette, boxes, icons, fonts. It happens by itself before the first sprite or letter is
// needed; call it before the first template, since colours by name need it.
void LoadLook();

} // namespace engine
