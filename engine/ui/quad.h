#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec4.hpp>

#include "common/enum_names.h"
#include "engine/reflect/kind.h"
#include "engine/scene/rect.h"

// The basic element of the interface: a rectangle filled by a signed distance function in the shader (boxes with round
// or bevelled corners, glyphs, icons). It is sharp at any size, and a whole screen needs only one draw call.
namespace engine {
using glm::vec4;

struct Clip { // the visible area
    vec2 Center{0}, Half{1e6f};
    float Radius = 0;
    int Picture = 0; // number of a mask from Painter::AddMask; 0: none
    bool Contains(vec2 point) const;
};
// The rounded corners and the picture are those of the inner clip. If that has no picture, the outer one applies.
Clip Intersect(const Clip& outer, const Clip& inner);

// Direction in which a partly filled image grows.
enum class Fill : uint8_t { All, Right, Up, Clock, Left, Down, CounterClock };
ENUM_NAMES(Fill, All, Right, Up, Clock, Left, Down, CounterClock)

enum class QuadKind : uint8_t { Box, Shape, Picture, Stripes };

struct Quad {
    vec4 Axes;    // the quad's X and Y axes on the canvas
    vec4 Box;     // centre and half size
    vec4 Uv;      // Shape: atlas texels; Picture: texture coordinates; Box: corner radii, negative ones are bevelled
    vec4 ClipBox; // centre and half size
    vec4 More; // x: kind, + 4 for additive blending, + 8 * texture slot; y: range, radius or period; z: border; w: skew
    vec4 Fx;   // fill amount, fill method, clip radius, softness
    Color Top, Bottom, Border;
    void SetClip(const Clip& clip) {
        ClipBox = {clip.Center.x, clip.Center.y, clip.Half.x, clip.Half.y};
        Fx.z = clip.Radius;
    }
};

Color Mix(Color a, Color b, float t);

} // namespace engine
