#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Numeric ids for the names of shader properties, keywords and passes; constant within the process. Look them up once:
//     static const PropertyId Dissolve = Property("_DissolveClip");
namespace engine {

using PropertyId = int;
PropertyId Property(std::string_view name);
const std::string& PropertyName(PropertyId id);

// Properties supported by all model shaders. They are stored per instance, so different values don't prevent batching.
enum KnownProperty : PropertyId {
    BaseColor,      // "_BaseColor": multiplied with the model's colours; alpha fades it
    BlinkColor,     // "_BlinkColor"
    BlinkIntensity, // "_BlinkIntensity"
    GlowColor,      // "_GlowColor": a bright rim
    OutlineColor,   // "_OutlineColor": alpha 0: a darkened surface colour
    DissolveClip,   // "_DissolveClip": 2: intact, 0: fully dissolved
    Paint,          // "_Paint": 0: additive, 1: opaque
    Sway,           // "_Sway": movement in the wind
    KnownPropertyCount
};

using KeywordBits = uint64_t;
KeywordBits Keyword(std::string_view name); // returns a single bit
using PassTags = uint32_t;
PassTags PassTag(std::string_view name); // returns a single bit: a kind of render pass that a shader takes part in

// Passes and keywords of the engine's own shaders.
namespace Tags {
inline constexpr PassTags Lit = 1, Shadow = 2, Outline = 4, Occlusion = 8, Depth = 16, Mirror = 32;
}
namespace Keywords {
inline constexpr KeywordBits Outline = 1, OcclusionRim = 2, Blink = 4, Dissolve = 8, Glow = 16;
inline constexpr KeywordBits Cut = 32; // set by the engine on objects that hide the player's own hero
} // namespace Keywords

} // namespace engine
