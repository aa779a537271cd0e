#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/property.h"

// The interface's shader and its extension by materials, which change how an image or text is drawn. A material's
// shader text declares its uniforms and one function:
//     uniform sampler2D _MaskTex;
//     vec4 Look(vec4 color, vec2 at) { ... }
// It receives the quad's colour and alpha, and a position from (0, 0) at the lower left to (1, 1). Unset textures are
// white. A float named like a keyword is 1 while that keyword is enabled. uTime is in seconds; Glow = 1.0 selects
// additive blending.
namespace engine {
struct Shader;

bool AddInterfaceShader(std::string name, std::vector<PropertyId> properties, std::string_view text);
const std::string* InterfaceShaderText(const Shader& shader); // null: the shader is for the 3D scene

inline constexpr const char* InterfaceVertexText = R"(#version 300 es
layout(location=0) in vec4 aAxes;
layout(location=1) in vec4 aBox;
layout(location=2) in vec4 aUv;
layout(location=3) in vec4 aClip;
layout(location=4) in vec4 aMore;
layout(location=5) in vec4 aFx;
layout(location=6) in vec4 aTop;
layout(location=7) in vec4 aBottom;
layout(location=8) in vec4 aBorder;
uniform mat3 uView;
uniform vec2 uAtlasSize;
out vec2 vAt; // position relative to the quad's centre
out vec2 vUv;
out vec2 vCanvas;
out vec4 vFill;
flat out vec4 vBox, vRadius, vClip, vMore, vFx, vBorder;
void main() {
    vec2 corner = vec2(float(gl_VertexID & 1), float(gl_VertexID >> 1)) * 2.0 - 1.0;
    float kind = mod(aMore.x, 4.0);
    vec2 grow = kind == 1.0 ? vec2(0) : vec2(aFx.w + 1.0); // margin for soft and antialiased edges
    vAt = corner * (aBox.zw + grow);
    vec2 share = vAt / aBox.zw * 0.5 + 0.5;
    vUv = kind == 1.0 ? mix(aUv.xw, aUv.zy, share) / uAtlasSize : mix(aUv.xy, aUv.zw, share);
    vec2 leaning = vec2(vAt.x + aMore.w * vAt.y, vAt.y);
    vCanvas = aBox.xy + aAxes.xy * leaning.x + aAxes.zw * leaning.y;
    vBox = aBox;
    vRadius = aUv;
    vClip = aClip;
    vMore = aMore;
    vFx = aFx;
    vBorder = aBorder;
    vFill = mix(aBottom, aTop, share.y);
    vec3 seen = uView * vec3(vCanvas, 1.0);
    gl_Position = vec4(seen.xy, 0.0, seen.z);
}
)";

inline constexpr const char* InterfaceFragmentHead = R"(#version 300 es
precision highp float;
in vec2 vAt;
in vec2 vUv;
in vec2 vCanvas;
in vec4 vFill;
flat in vec4 vBox, vRadius, vClip, vMore, vFx, vBorder;
uniform sampler2D uAtlas;
uniform sampler2D uPictures[4];
uniform float uTime;
float Glow = 0.0;
out vec4 oColor;
// Signed distance to a box with rounded corners; a negative radius bevels them.
float Box(vec2 p, vec2 half_, float r) {
    vec2 q = abs(p) - half_;
    if (r < 0.0) return max(max(q.x, q.y), (q.x + q.y - r) * 0.7071);
    q += r;
    return min(max(q.x, q.y), 0.0) + length(max(q, 0.0)) - r;
}
)";

inline constexpr const char* InterfaceUnmasked = "float Masked() { return 1.0; }\n";
inline constexpr const char* InterfaceMasked = R"(
uniform sampler2D uMasks[2];
uniform vec4 uMaskAxes[2], uMaskUvs[2], uMaskMore[2]; // more: centre, alpha threshold, 1: inverted
uniform vec2 uMaskOffsets[2];
float One(sampler2D picture, vec4 axes, vec4 uv, vec4 more, vec2 offset) {
    vec2 way = vCanvas - more.xy, at = vec2(dot(axes.xy, way), dot(axes.zw, way)) + 0.5;
    vec2 moved = offset == vec2(0) ? at : fract(at + offset);
    float there = textureLod(picture, mix(uv.xy, uv.zw, moved), 0.0).a;
    if (there < more.z || at != clamp(at, 0.0, 1.0)) there = 0.0;
    return more.w > 0.0 ? 1.0 - there : there;
}
float Masked() {
    return One(uMasks[0], uMaskAxes[0], uMaskUvs[0], uMaskMore[0], uMaskOffsets[0]) *
           One(uMasks[1], uMaskAxes[1], uMaskUvs[1], uMaskMore[1], uMaskOffsets[1]);
}
)";

inline constexpr const char* InterfacePlainLook = "vec4 Look(vec4 color, vec2 at) { return color; }\n";

inline constexpr const char* InterfaceFragmentText = R"(
vec4 Picture(float slot) {
    if (slot < 1.0) return texture(uPictures[0], vUv);
    if (slot < 2.0) return texture(uPictures[1], vUv);
    if (slot < 3.0) return texture(uPictures[2], vUv);
    return texture(uPictures[3], vUv);
}
// Coverage by the fill amount and method.
float Filled(vec2 share, float px) {
    float amount = vFx.x, way = vFx.y;
    vec2 size = vBox.zw * 2.0;
    if (way == 0.0) return 1.0;
    if (way == 1.0) return clamp((amount - share.x) * size.x / px + 0.5, 0.0, 1.0);
    if (way == 4.0) return clamp((amount - 1.0 + share.x) * size.x / px + 0.5, 0.0, 1.0);
    if (way == 2.0) return clamp((amount - share.y) * size.y / px + 0.5, 0.0, 1.0);
    if (way == 5.0) return clamp((amount - 1.0 + share.y) * size.y / px + 0.5, 0.0, 1.0);
    if (amount >= 1.0) return 1.0;
    float turn = fract(atan(way == 3.0 ? vAt.x : -vAt.x, vAt.y) / 6.2831853);
    return amount <= 0.0 ? 0.0 : clamp((amount - turn) * 6.2831853 * length(vAt) / px + 0.5, 0.0, 1.0);
}
void main() {
    vec2 half_ = vBox.zw;
    float px = max(length(fwidth(vAt)) * 0.7071, 1e-4);
    float kind = mod(vMore.x, 4.0), d;
    if (kind == 1.0) d = (0.5 - texture(uAtlas, vUv).r) * vMore.y;
    else if (kind == 2.0) d = Box(vAt, half_, vMore.y);
    else {
        float r = vAt.x > 0.0 ? (vAt.y > 0.0 ? vRadius.y : vRadius.z) : (vAt.y > 0.0 ? vRadius.x : vRadius.w);
        d = Box(vAt, half_, r) + vMore.z;
    }
    if (kind == 1.0) d -= vMore.z;
    vec4 color = vFill;
    if (kind == 2.0) { // premultiplied alpha
        vec4 texel = Picture(floor(vMore.x / 8.0));
        color *= vec4(texel.rgb / max(texel.a, 1e-3), texel.a);
    }
    float a;
    if (vFx.w > 0.0) {
        a = clamp(0.5 - d / (2.0 * vFx.w), 0.0, 1.0);
        a = a * a * (3.0 - 2.0 * a);
    } else a = clamp(0.5 - d / px, 0.0, 1.0);
    if (vMore.z > 0.0 && kind != 1.0) {
        float outer = clamp(0.5 - (d - vMore.z) / px, 0.0, 1.0);
        float fill = color.a * a, rim = vBorder.a * outer * (1.0 - a);
        color = vec4((color.rgb * fill + vBorder.rgb * rim) / max(fill + rim, 1e-4), fill + rim);
        a = 1.0;
    }
    if (kind == 3.0) {
        float w = vMore.y, s = abs(fract((vCanvas.x - vCanvas.y) / w) - 0.5) * w;
        a *= clamp(0.5 - (s - w * 0.25) / px, 0.0, 1.0);
    }
    vec2 share = vAt / half_ * 0.5 + 0.5;
    color = Look(color, share);
    a *= color.a * Filled(share, px);
    a *= clamp(0.5 - Box(vCanvas - vClip.xy, vClip.zw, vFx.z) / px, 0.0, 1.0) * Masked();
    // Dithering against banding in dark gradients.
    float noise = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))) - 0.5;
    oColor = vec4((color.rgb + noise / 255.0) * a, mod(vMore.x, 8.0) >= 4.0 || Glow > 0.0 ? 0.0 : a);
}
)";

} // namespace engine
