// The shaders that materials can apply to images and texts.
#include "engine/ui/interface_shader.h"

#include <map>

#include "engine/render/shader.h"

namespace engine {

static std::map<std::string, std::string, std::less<>>& Texts() {
    static std::map<std::string, std::string, std::less<>> texts;
    return texts;
}

bool AddInterfaceShader(std::string name, std::vector<PropertyId> properties, std::string_view text) {
    Texts()[name] = text;
    AddShader({.Name = std::move(name), .Passes = {}, .Properties = std::move(properties), .RenderQueue = 3000});
    return true;
}

const std::string* InterfaceShaderText(const Shader& shader) {
    auto found = Texts().find(shader.Name);
    return found == Texts().end() ? nullptr : &found->second;
}

namespace {

std::vector<PropertyId> Ids(std::initializer_list<std::string_view> names) {
    std::vector<PropertyId> ids;
    for (std::string_view name : names) ids.push_back(Property(name));
    return ids;
}

// Multiplies the colour; factors above 1 brighten.
constexpr const char* Highlight = R"(
uniform vec4 _Color;
vec4 Look(vec4 color, vec2 at) { return vec4(min(color.rgb * _Color.rgb, 1.0), color.a); }
)";
constexpr const char* HighlightText = R"(
uniform vec4 _FaceColor;
vec4 Look(vec4 color, vec2 at) { return vec4(min(color.rgb * _FaceColor.rgb, 1.0), color.a); }
)";

// Multiplies alpha by a tiled mask and adds the colour of a second texture.
constexpr const char* AlphaBlend = R"(
uniform sampler2D _MaskTex, _BlendTex;
uniform vec4 _MaskTex_ST;
vec4 Look(vec4 color, vec2 at) {
    vec2 tiles = max(_MaskTex_ST.xy, vec2(0.001));
    color.rgb = min(color.rgb + texture(_BlendTex, at).rgb, 1.0);
    vec2 place = at * tiles + _MaskTex_ST.zw; // explicit gradients: fract() would break them at tile borders
    color.a *= textureGrad(_MaskTex, fract(place), dFdx(place), dFdy(place)).a;
    return color;
}
)";

// Discards pixels where the mask's alpha is below the threshold.
constexpr const char* MaskShader = R"(
uniform sampler2D _MaskTex;
uniform float _AlphaClip;
vec4 Look(vec4 color, vec2 at) {
    float mask = texture(_MaskTex, at).a;
    color.a *= mask < _AlphaClip ? 0.0 : mask;
    return color;
}
)";

// A mask that scrolls over the image.
constexpr const char* Scan = R"(
uniform sampler2D _MaskTex;
uniform vec4 _Offset;
vec4 Look(vec4 color, vec2 at) {
    color.a *= texture(_MaskTex, fract(at + _Offset.xy)).a;
    return color;
}
)";
constexpr const char* ScanAdd = R"(
uniform sampler2D _MaskTex;
uniform vec4 _Offset;
vec4 Look(vec4 color, vec2 at) {
    Glow = 1.0;
    color.a *= texture(_MaskTex, fract(at + _Offset.xy)).a;
    return color;
}
)";

// Tiles the sprite instead of stretching it. _UVRange: its offset and size within the texture.
constexpr const char* Tile = R"(
uniform vec4 _UVRange;
uniform float _NumTilesX, _NumTilesY;
vec4 Look(vec4 color, vec2 at) {
    vec2 tiles = max(vec2(_NumTilesX, _NumTilesY), vec2(0.001)) * at, scale = _UVRange.zw;
    vec4 texel = textureGrad(uPictures[0], _UVRange.xy + fract(tiles) * scale, dFdx(tiles) * scale, dFdy(tiles) * scale);
    return vFill * vec4(texel.rgb / max(texel.a, 0.001), texel.a);
}
)";

// Highlight effects: a line that sweeps over the image, a growing ring, a pulsing frame; once or repeatedly.
// _ScanFactor: x is the progress, 1 at the end; y is the progress of the frame's second pulse.
constexpr const char* ImageEffect = R"(
uniform vec4 _ScanFactor, _ScanDirection, _ScanAlpha, _BlankRect, _Param1, _Param2;
uniform vec4 _ScanLineColor, _ScanCircleColor, _ScaleFadeColor, _ScanLineTex_ST;
uniform sampler2D _ScanLineTex, _ScanLineMask, _ScanCircleTex, _ScanCircleMask, _ScaleFadeTex, _ScaleFadeMask;
uniform float UI_IMAGE_EFFECT_LOOP, ENABLE_SCAN_LINE, ENABLE_SCAN_CIRCLE, ENABLE_SCALE_FADE, ENABLE_SCALE_FADE_EX;
float Near(float distance, float width) { return smoothstep(width, 0.0, abs(distance)); }
float Frame(vec2 at, float size) {
    vec2 inside = smoothstep(_BlankRect.xy - 0.06, _BlankRect.xy, at) * smoothstep(_BlankRect.zw + 0.06, _BlankRect.zw, at);
    vec2 edge = abs(at - 0.5) * 2.0;
    return Near(max(edge.x, edge.y) - size, 0.18) * (1.0 - inside.x * inside.y);
}
vec4 Look(vec4 color, vec2 at) {
    bool loops = UI_IMAGE_EFFECT_LOOP > 0.0;
    float run = loops ? fract(uTime / max(_Param1.x, 0.01)) : _ScanFactor.x;
    float again = loops ? run : _ScanFactor.y;
    if (run >= 1.0 && again >= 1.0) return color;
    float alpha = mix(_ScanAlpha.x, _ScanAlpha.y, run);
    vec3 light = vec3(0);
    if (ENABLE_SCAN_LINE > 0.0) {
        vec2 way = _ScanDirection.xy / max(length(_ScanDirection.xy), 0.001);
        float place = dot(at - 0.5, way) + 0.5;
        vec2 tiles = max(_ScanLineTex_ST.xy, vec2(1));
        light += _ScanLineColor.rgb * texture(_ScanLineTex, fract(at * tiles)).rgb * texture(_ScanLineMask, at).a *
                 Near(place - run * 1.6 + 0.3, 0.22);
    }
    if (ENABLE_SCAN_CIRCLE > 0.0)
        light += _ScanCircleColor.rgb * texture(_ScanCircleTex, at).rgb * texture(_ScanCircleMask, at).a *
                 Near(length(at - 0.5) - run * 0.9, 0.15) * (1.0 - run);
    if (ENABLE_SCALE_FADE > 0.0) {
        float size = mix(_Param2.x, _Param2.y, run), fade = (1.0 - run) * step(run, 0.999);
        float frame = Frame(at, size) * fade;
        if (ENABLE_SCALE_FADE_EX > 0.0) frame += Frame(at, mix(_Param2.z, _Param2.w, again)) * (1.0 - again);
        light += _ScaleFadeColor.rgb * texture(_ScaleFadeTex, at).rgb * texture(_ScaleFadeMask, at).a * frame;
    }
    alpha *= min(4.0 * max(max(color.r, color.g), color.b), 1.0); // dark parts such as shadows get no highlight
    return vec4(min(color.rgb + light * alpha, 1.0), color.a);
}
)";

constexpr const char* Plain = "vec4 Look(vec4 color, vec2 at) { return color; }\n";

[[maybe_unused]] const bool AreKnown[] = {
    AddInterfaceShader("UI/Highlight", Ids({"_Color"}), Highlight),
    AddInterfaceShader("UI/HighlightText", Ids({"_FaceColor"}), HighlightText),
    AddInterfaceShader("UI/AlphaBlend", Ids({"_MaskTex", "_BlendTex", "_MaskTex_ST", "_UVRect"}), AlphaBlend),
    AddInterfaceShader("UI/Mask", Ids({"_MaskTex", "_AlphaClip"}), MaskShader),
    AddInterfaceShader("UI/Scan", Ids({"_MaskTex", "_Offset", "_UVRect"}), Scan),
    AddInterfaceShader("UI/ScanAdd", Ids({"_MaskTex", "_Offset", "_UVRect"}), ScanAdd),
    AddInterfaceShader("UI/Tile", Ids({"_UVRange", "_NumTilesX", "_NumTilesY"}), Tile),
    AddInterfaceShader(
        "UI/ImageEffect",
        Ids({"_UVRect", "_ScanFactor", "_ScanDirection", "_ScanAlpha", "_BlankRect", "_ScanLineColor", "_ScanLineTex",
             "_ScanLineMask", "_ScanCircleColor", "_ScanCircleTex", "_ScanCircleMask", "_ScaleFadeColor",
             "_ScaleFadeTex", "_ScaleFadeMask", "_ScanLineTex_ST", "_Param1", "_Param2"}),
        ImageEffect),
    AddInterfaceShader("UI/ParticlesMask",
                       Ids({"_ParticlesMask", "_StencilComp", "_StencilOp", "_ColorMask", "_AlphaClip"}), Plain),
};

} // namespace
} // namespace engine
