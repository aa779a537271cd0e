#include "engine/render/shader_text.h"

// Shaders of models, lines and full-screen images.
namespace engine {

// Variants: SCAN adds a moving stripe, DISSOLVE and DRIFT make the model vanish, CUT opens it in front of the player's
// own hero, SPARSE uses dithered transparency.
const char* const LitText = R"(
#ifdef SCAN
uniform vec4 _ScanColor, _ScanParams1, _ScanParams2, _Scan_ST; // 1: direction, sharpness, strength; 2: position
#endif
#ifdef DISSOLVE
in vec2 vGoes;
uniform vec4 _DissolveEdgeColor, _DissolveLightColor;
uniform float _DissolveEdgeWidth, _DissolveLightWidth, _DissolveSmoothness;
float Grain() { // dissolve threshold of this pixel
    float grain = fract(sin(dot(floor(vLocal * 14.), vec3(12.9, 78.2, 37.7))) * 43758.5);
    return vGoes.x >= 0. ? mix(vGoes.x, grain, .35) : grain;
}
vec3 Embers(vec3 color, float left) { // glowing edges around the holes
    bool hasLight = _DissolveLightWidth > 0.;
    float bright = hasLight ? _DissolveLightWidth : .12, begun = step(.01, vFx.y);
    vec3 light = hasLight ? _DissolveLightColor.rgb : vec3(1., .78, .35);
    color = mix(color, light, smoothstep(bright, bright * .33, left) * begun);
    if (_DissolveEdgeWidth <= 0.) return color;
    float blur = max(_DissolveSmoothness, .001);
    float edge = smoothstep(_DissolveEdgeWidth + blur, _DissolveEdgeWidth, left);
    return mix(color, _DissolveEdgeColor.rgb, edge * begun);
}
#endif
#ifdef DRIFT
uniform vec4 _DissolveVertexScale; // w: progress of the drift at which a part vanishes
#endif
void main() {
#ifdef CUT
    CutOpen(vPos);
#endif
#ifdef DISSOLVE
    float left = Grain() - vFx.y;
    if (left < 0.) discard;
#endif
#ifdef DRIFT
    if (vGoes.y > _DissolveVertexScale.w) discard;
#endif
#ifdef SPARSE
    if (vTint.a <= Pattern()) discard;
#endif
    vec3 normal = normalize(vNormal), own = vColor.rgb * vTint.rgb;
    float rim = vFx.w >= 0. ? 1. : .25; // stronger for animated characters
    vec3 color = mix(Toon(own, normal, vPos, rim), own * 1.15, vColor.a);
    color = mix(color, vBlink.rgb, min(vBlink.a * 1.4, .85));
    color += vGlow.rgb * vGlow.a * smoothstep(.25, .9, 1. - dot(normal, normalize(_Eye.xyz - vPos))) * 1.5;
#ifdef DISSOLVE
    color = Embers(color, left);
#endif
#ifdef SCAN
    float along = dot(vPos.xy * _Scan_ST.xy + _Scan_ST.zw, _ScanParams1.xy) * .4 - _ScanParams2.x;
    color += _ScanColor.rgb * _ScanColor.a * _ScanParams1.w * pow(fract(along), 4. * _ScanParams1.z);
#endif
#ifdef SPARSE
    oColor = vec4(Air(color, vPos), 1);
#else
    oColor = vec4(Air(color, vPos), 1) * vTint.a;
#endif
})";

const char* const OutlineText = R"(
void main() {
#ifdef CUT
    CutLine(vPos);
#endif
    vec3 own = vColor.rgb * vTint.rgb * vec3(.2, .16, .26);
    oColor = vec4(Air(mix(own, vGlow.rgb, vGlow.a), vPos), 1) * vTint.a;
})";

// Silhouettes of hidden characters: diagonal stripes, which look the same where parts overlap.
const char* const OcclusionText = R"(
void main() {
    if (fract((gl_FragCoord.x + gl_FragCoord.y) / 7.) < .45) discard;
    oColor = vec4(mix(vColor.rgb, vec3(1), .35) * vTint.rgb, 1);
})";

const char* const LightText = R"(
void main() { // additive models fade towards their edges, opaque ones don't
    float facing = abs(dot(normalize(vNormal), normalize(_Eye.xyz - vPos)));
    float fade = mix(smoothstep(.0, 1., facing) * smoothstep(.0, .8, facing), 1., step(.1, vFx.x));
    oColor = vec4(vColor.rgb * vTint.rgb * vTint.a * fade, vFx.x * vTint.a);
})";

const char* const DepthText = "void main() { oColor = vec4(1); }";
const char* const RibbonText = "void main() { oColor = vec4(Air(vTint.rgb, vPos) * vTint.a, vFx.x * vTint.a); }";
const char* const PictureText = R"(
uniform sampler2D _MainTex;
void main() { oColor = texture(_MainTex, vLocal.xy * .5 + .5); })";

} // namespace engine
