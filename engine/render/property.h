#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Names of shader values, keywords and passes, as numbers that stay the same for the process. Look them up once:
//     static const PropertyId Dissolve = Property("_DissolveClip");
namespace engine {

using PropertyId = int;
PropertyId Property(std::string_view name);
const std::string& PropertyName(PropertyId id);

// Values that every model understands. They travel with the instance, so that they never cost a draw of their own.
enum KnownProperty : PropertyId {
    BaseColor,      // "_BaseColor": a colour that the model's own is multiplied with; alpha fades it
    BlinkColor,     // "_BlinkColor"
    BlinkIntensity, // "_BlinkIntensity"
    GlowColor,      // "_GlowColor": a bright edge
    OutlineColor,   // "_OutlineColor": alpha 0 leaves the surface's own, darkened
    DissolveClip,   // "_DissolveClip": 2 is whole, 0 is gone
    Paint,          // "_Paint": 0 adds light, 1 covers
    Sway,           // "_Sway": in the wind
    KnownPropertyCount
};

using KeywordBits = uint64_t;
KeywordBits Keyword(std::string_view name); // one bit
using PassTags = uint32_t;
PassTags PassTag(std::string_view name); // one bit: which passes of the picture a shader takes part in

// The passes and keywords that the engine's own shaders know.
namespace Tags {
inline constexpr PassTags Lit = 1, Shadow = 2, Outline = 4, Occlusion = 8, Depth = 16;
}
namespace Keywords {
inline constexpr KeywordBits Outline = 1, OcclusionRim = 2, Blink = 4, Dissolve = 8, Glow = 16;
inline constexpr KeywordBits Cut = 32; // set by the engine: it hides the own hero
} // namespace Keywords

} // namespace engine
