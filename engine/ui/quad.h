#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec4.hpp>

#include "common/enum_names.h"
#include "engine/reflect/kind.h"
#include "engine/scene/rect.h"

// Everything the interface shows is a quad whose picture the shader computes from a signed distance: boxes with round
// or cut corners, letters and icons. So all is sharp at any size, and one draw call does for a whole screen.
namespace engine {
using glm::vec4;

struct Clip { // what is outside doesn't show
    vec2 Center{0}, Half{1e6f};
    float Radius = 0;
    int Picture = 0; // one that the painter knows, see PictureMask; 0: none
    bool Contains(vec2 point) const;
};
Clip Intersect(const Clip& outer, const Clip& inner); // with the inner one's round corners and picture

enum class Fill : uint8_t { All, Right, Up, Clock, Left, Down, CounterClock }; // the way in which it grows
ENUM_NAMES(Fill, All, Right, Up, Clock, Left, Down, CounterClock)

enum class QuadKind : uint8_t { Box, Shape, Picture, Stripes };

struct Quad {
    vec4 Axes;    // of the canvas: X, Y
    vec4 Box;     // middle and half size
    vec4 Uv;      // Shape: texels of the atlas; Picture: parts of it; Box: the corners' radii, negative cuts them
    vec4 ClipBox; // middle and half size
    vec4 More;    // kind (+ 4: adds light, + 8 for each picture before it), range or radius or period, border, skew
    vec4 Fx;      // fill amount, fill method, the clip's radius, softness
    Color Top, Bottom, Border;
    void SetClip(const Clip& clip) {
        ClipBox = {clip.Center.x, clip.Center.y, clip.Half.x, clip.Half.y};
        Fx.z = clip.Radius;
    }
};

Color Mix(Color a, Color b, float t);

} // namespace engine
