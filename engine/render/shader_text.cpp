#include "engine/render/shader_text.h"

#include "common/format.h"
#include "engine/render/ground_mark.h"
#include "engine/render/particles.h"
#include "engine/render/shader.h"

namespace engine {

// Variants: OUTLINE grows along the normals. FACING, RIBBON and MARK place a flat square: towards the camera, between
// two points, on the ground. FULL covers the picture. SHELLS draws each instance further out than the one before.
const char* const VertexText = R"(
layout(location=0) in vec3 aPos; layout(location=1) in vec3 aNormal; layout(location=2) in float aJoint;
layout(location=3) in vec4 aColor;
layout(location=4) in vec4 iX; layout(location=5) in vec4 iY; layout(location=6) in vec4 iZ;
layout(location=7) in vec4 iFx; layout(location=8) in vec4 iBase; layout(location=9) in vec4 iBlink;
layout(location=10) in vec4 iGlow; layout(location=11) in vec4 iOutline;
uniform highp sampler2D _Joints;
#ifdef SHELLS
uniform float _VertOffset[8], _AlphaClip[8]; uniform vec4 _StepColors[8];
#endif
#ifdef DISSOLVE
uniform vec4 _DissolveDir; // the way on which it goes, its length one over the model's; and where it begins
out vec2 vGoes; // 0 goes first, 1 last, -1 anywhere; how far it has drifted off
#endif
#ifdef DRIFT
uniform vec4 _DissolveVertexScale; uniform float _DissolveVertexAmount, _DissolveVertexPower, _DissolveVertexOffset;
#endif
out vec3 vPos, vNormal, vLocal; out vec4 vColor, vTint, vFx, vBlink, vGlow;
vec4 Joint(int number, int row) { return texelFetch(_Joints, ivec2(number % 256 * 3 + row, number / 256), 0); }
void main() {
    vLocal = aPos; vNormal = vec3(0, 1, 0); vColor = aColor; vTint = iBase; vFx = iFx; vBlink = iBlink; vGlow = iGlow;
#if defined(FULL)
    vPos = aPos;
    gl_Position = vec4(aPos.xy, .99999, 1);
#elif defined(FACING)
    // iX: place, size. iY: way that it is stretched along, angle. iZ.x: which picture.
    float turned = iY.w; vec2 at = mat2(cos(turned), sin(turned), -sin(turned), cos(turned)) * aPos.xy;
    vec3 right = _ViewRight.xyz, up = _ViewUp.xyz;
    float stretch = length(iY.xyz);
    if (stretch > 0.) {
        up = iY.xyz / stretch; right = normalize(cross(up, iX.xyz - _Eye.xyz));
        at = aPos.xy; up *= 1. + stretch / iX.w;
    }
    vPos = iX.xyz + (right * at.x + up * at.y) * iX.w;
    vFx = vec4(iFx.x, 0, iZ.x, -1);
    gl_Position = _ViewProjection * vec4(vPos, 1);
#elif defined(RIBBON)
    // iX, iY: both ends with their widths. iZ, iFx: the points before and after; iFx.w: flat. Corners are mitred.
    bool end = aPos.y > 0.; vec3 here = end ? iY.xyz : iX.xyz;
    vec3 look = iFx.w > 0. ? vec3(0, -1, 0) : normalize(here - _Eye.xyz), along = iY.xyz - iX.xyz;
    vec3 other = end ? iFx.xyz - iY.xyz : iX.xyz - iZ.xyz;
    vec3 own = normalize(cross(along, look)), next = length(other) > 1e-5 ? normalize(cross(other, look)) : own;
    vec3 side = dot(own, next) > -.5 ? normalize(own + next) : own;
    vPos = here + side * aPos.x * .5 * (end ? iY.w : iX.w) / max(dot(side, own), .5);
    vTint = end ? iGlow : iBase; vFx = vec4(iBlink.x, 0, 0, -1);
    gl_Position = _ViewProjection * vec4(vPos, 1);
#elif defined(MARK)
    // The rows' second column is free in a level square: picture, edge, angle.
    vec3 axisX = vec3(iX.x, iY.x, iZ.x), axisZ = vec3(iX.z, iY.z, iZ.z);
    vPos = vec3(iX.w, iY.w, iZ.w) + axisX * aPos.x * .5 + axisZ * aPos.y * .5;
    vLocal = vec3(aPos.x * length(axisX) * .5, aPos.y * length(axisZ) * .5, iX.y);
    vNormal = vec3(length(axisX) * .5, length(axisZ) * .5, iY.y); vBlink = vec4(iZ.y); vGlow = iOutline;
    gl_Position = _ViewProjection * vec4(vPos, 1);
#else
    vec4 at = vec4(aPos, 1); vec3 normal = aNormal;
    if (iFx.w >= 0.) {
        int joint = int(iFx.w + aJoint + .5);
        vec4 x = Joint(joint, 0), y = Joint(joint, 1), z = Joint(joint, 2);
        at = vec4(dot(x, at), dot(y, at), dot(z, at), 1);
        normal = vec3(dot(x.xyz, normal), dot(y.xyz, normal), dot(z.xyz, normal));
    }
#ifdef DISSOLVE
    bool hasWay = dot(_DissolveDir.xyz, _DissolveDir.xyz) > 0.;
    vGoes = vec2(hasWay ? clamp(1. + dot(at.xyz, _DissolveDir.xyz) + _DissolveDir.w, 0., 1.) : -1., 0);
#endif
#ifdef DRIFT
    if (hasWay) { // what is about to go flies back where the way came from
        vGoes.y = pow(clamp(1. + (iFx.y - vGoes.x) * _DissolveVertexOffset, 0., 1.), max(_DissolveVertexPower, .1)) * step(.01, iFx.y);
        at.xyz -= normalize(_DissolveDir.xyz) * _DissolveVertexScale.xyz * _DissolveVertexAmount * vGoes.y;
    }
#endif
    vec3 world = vec3(dot(iX, at), dot(iY, at), dot(iZ, at));
    normal = normalize(vec3(dot(iX.xyz, normal), dot(iY.xyz, normal), dot(iZ.xyz, normal)));
    world.xz += sin(_Time.x * 2. + world.x * .6 + world.z * .9) * .05 * iFx.z * max(aPos.y, 0.);
#ifdef SHELLS
    world += normal * _VertOffset[gl_InstanceID];
    vTint *= _StepColors[gl_InstanceID]; vFx.y = _AlphaClip[gl_InstanceID];
#endif
#ifdef OUTLINE
    world += normal * _OutlineWidth.x * (1. + iOutline.a) * (_ViewProjection * vec4(world, 1)).w;
    vGlow = iOutline;
#endif
    vPos = world; vNormal = normal;
    gl_Position = _ViewProjection * vec4(world, 1);
#endif
})";

// Three tones: shade, light, and a bright edge against the sky. Shade is a colour, never grey.
const char* const FragmentText = R"(
in vec3 vPos, vNormal, vLocal; in vec4 vColor, vTint, vFx, vBlink, vGlow;
out vec4 oColor;
uniform sampler2DShadow _ToonShadowMap;
float Lighted(vec3 p, vec3 n) {
    vec4 s = Toon_ShadowMapVP * vec4(p + n * .06, 1); s.xyz = s.xyz * .5 + .5;
    if (any(greaterThan(abs(s.xy - .5), vec2(.495)))) return 1.;
    float t = 1.1 / float(textureSize(_ToonShadowMap, 0).x); s.z -= .0012;
    if (_GlobalKeywords.z > 0.) return texture(_ToonShadowMap, s.xyz);
    return .25 * (texture(_ToonShadowMap, s.xyz + vec3(-t, -t * .4, 0)) + texture(_ToonShadowMap, s.xyz + vec3(t * .4, -t, 0))
                + texture(_ToonShadowMap, s.xyz + vec3(t, t * .4, 0)) + texture(_ToonShadowMap, s.xyz + vec3(-t * .4, t, 0)));
}
vec3 Toon(vec3 c, vec3 n, vec3 p, float rim) {
    float light = smoothstep(.02, .14, dot(n, _Sun.xyz)) * Lighted(p, n);
    float high = smoothstep(.62, .7, dot(n, _Sun.xyz)) * .13;
    vec3 shade = c * mix(_BounceColor.rgb, _ShadeColor.rgb, n.y * .5 + .5);
    shade = max(mix(vec3(dot(shade, vec3(.3, .55, .15))), shade, 1.12), 0.); // a shadow keeps its colour
    vec3 o = mix(shade, c * _SunColor.rgb * (1. + high), light);
    vec3 e = normalize(_Eye.xyz - p);
    return o + rim * c * smoothstep(.62, .72, 1. - dot(n, e)) * (.25 + .35 * light) * smoothstep(-.2, .5, n.y);
}
float Seen(float bin) { int i = int(mod(bin, 1080.)); return _BlindSpotSample[i / 4][i % 4]; }
// What lies in the air between a surface and the eye: every shader ends in it.
vec3 Air(vec3 c, vec3 p) {
    if (_GlobalKeywords.y > 0.) { // what the viewed player can't see
        vec2 way = p.xz - _PlayerPositionWS.xz; float far = length(way);
        float bin = (degrees(atan(way.y, way.x)) + 180.) * 3., part = fract(bin);
        float free = min(mix(Seen(bin), Seen(bin + 1.), part), _BlindSpotParam.z > 0. ? _BlindSpotParam.z : 1000.);
        c = mix(c, c * _BlindSpotColor.rgb, _BlindSpotColor.a * smoothstep(free, free + .35, far));
    }
    if (_DamageCirclePositionWS.w > 0.) {
        float r = distance(p.xz, _DamageCirclePositionWS.xz) - _DamageCirclePositionWS.w;
        float edge = max(_DamageCircleOption.x, .01), glow = max(_DamageCircleOption.y, .01);
        c = mix(c, (c * .82 + .06) * _DamageCircleColor.rgb, smoothstep(0., .15, r) * (1. - .75 * smoothstep(10., 70., r)));
        c = mix(c, _DamageCircleGlowColor.rgb, pow(max(0., 1. - abs(r) / glow), max(_DamageCircleOption.z, .1)) * .5 * _DamageCircleGlowColor.a);
        c = mix(c, _DamageCircleEdgeColor.rgb, smoothstep(edge, edge * .7, abs(r)));
    }
    float d = distance(p, _Eye.xyz);
    if (_GlobalKeywords.x > 0.) {
        float low = exp(-max(0., p.y - _DUV_FogParams.z) * _DUV_FogParams.y);
        c = mix(c, _DUV_FogColor.rgb, _DUV_FogColor.a * low * (1. - exp(-_DUV_FogParams.x * max(0., d - _DUV_FogParams.w))));
    }
    return mix(c, _FogColor.rgb, min(.92, 1. - exp(-max(0., d - _FogRange.x) * _FogRange.y)));
}
float Pattern() { // 0 to 1, by the place on the screen: what is half there shows in half of the dots
    ivec2 p = ivec2(gl_FragCoord.xy) & 3;
    int[16] order = int[16](0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5);
    return (float(order[p.y * 4 + p.x]) + .5) / 16.;
}
// A hole in what stands between the eye and the own hero. Its foot stays, so that one knows what is there.
void CutOpen(vec3 p) {
    vec3 way = _InSight.xyz - _Eye.xyz;
    float along = dot(p - _Eye.xyz, way) / dot(way, way);
    float away = distance(p, _Eye.xyz + way * along) / max(_InSight.w * along, .01);
    float before = dot(_InSight.xz - p.xz, way.xz) / max(length(way.xz), .01); // he may lean against it
    float open = smoothstep(1.05, .8, away) * smoothstep(.2, .38, before) * smoothstep(.3, .75, p.y);
    if (open > Pattern()) discard;
}
)";

namespace {

const char* const Lit = R"(
#ifdef SCAN
uniform vec4 _ScanColor, _ScanParams1, _ScanParams2, _Scan_ST; // way, sharpness, strength; where it is
#endif
#ifdef DISSOLVE
in vec2 vGoes;
uniform vec4 _DissolveEdgeColor, _DissolveLightColor;
uniform float _DissolveEdgeWidth, _DissolveLightWidth, _DissolveSmoothness;
#endif
#ifdef DRIFT
uniform vec4 _DissolveVertexScale; // w: who has drifted further is gone
#endif
void main() {
#ifdef CUT
    CutOpen(vPos);
#endif
#ifdef DISSOLVE
    float grain = fract(sin(dot(floor(vLocal * 14.), vec3(12.9, 78.2, 37.7))) * 43758.5);
    if (vGoes.x >= 0.) grain = mix(vGoes.x, grain, .35);
    if (grain < vFx.y) discard;
#endif
#ifdef DRIFT
    if (vGoes.y > _DissolveVertexScale.w) discard;
#endif
#ifdef SPARSE
    if (vTint.a <= Pattern()) discard;
#endif
    vec3 c = vColor.rgb * vTint.rgb;
    vec3 o = mix(Toon(c, normalize(vNormal), vPos, vFx.w >= 0. ? 1. : .25), c * 1.15, vColor.a);
    o = mix(o, vBlink.rgb, min(vBlink.a * 1.4, .85));
    o += vGlow.rgb * vGlow.a * smoothstep(.25, .9, 1. - dot(normalize(vNormal), normalize(_Eye.xyz - vPos))) * 1.5;
#ifdef DISSOLVE
    bool hasLight = _DissolveLightWidth > 0.; // else embers
    float left = grain - vFx.y, bright = hasLight ? _DissolveLightWidth : .12, begun = step(.01, vFx.y);
    o = mix(o, hasLight ? _DissolveLightColor.rgb : vec3(1., .78, .35), smoothstep(bright, bright * .33, left) * begun);
    if (_DissolveEdgeWidth > 0.)
        o = mix(o, _DissolveEdgeColor.rgb, smoothstep(_DissolveEdgeWidth + max(_DissolveSmoothness, .001), _DissolveEdgeWidth, left) * begun);
#endif
#ifdef SCAN
    float along = dot(vPos.xy * _Scan_ST.xy + _Scan_ST.zw, _ScanParams1.xy) * .4 - _ScanParams2.x;
    o += _ScanColor.rgb * _ScanColor.a * _ScanParams1.w * pow(fract(along), 4. * _ScanParams1.z);
#endif
#ifdef SPARSE
    oColor = vec4(Air(o, vPos), 1);
#else
    oColor = vec4(Air(o, vPos), 1) * vTint.a;
#endif
})";
const char* const Outline = R"(
void main() {
#ifdef CUT
    CutOpen(vPos);
#endif
    vec3 own = vColor.rgb * vTint.rgb * vec3(.2, .16, .26);
    oColor = vec4(Air(mix(own, vGlow.rgb, vGlow.a), vPos), 1) * vTint.a;
})";
// What is hidden behind something: diagonal strokes, so that overlapping parts don't add up.
const char* const Occlusion = R"(
void main() {
    if (fract((gl_FragCoord.x + gl_FragCoord.y) / 7.) < .45) discard;
    oColor = vec4(mix(vColor.rgb, vec3(1), .35) * vTint.rgb, 1);
})";
const char* const Light = R"(
void main() { // light fades towards its edge, paint doesn't
    float f = abs(dot(normalize(vNormal), normalize(_Eye.xyz - vPos)));
    f = mix(smoothstep(.0, 1., f) * smoothstep(.0, .8, f), 1., step(.1, vFx.x));
    oColor = vec4(vColor.rgb * vTint.rgb * vTint.a * f, vFx.x * vTint.a);
})";
const char* const Depth = "void main() { oColor = vec4(1); }";
const char* const Ribbon = "void main() { oColor = vec4(Air(vTint.rgb, vPos) * vTint.a, vFx.x * vTint.a); }";
const char* const Ground = R"(
uniform sampler2D _GroundMask, _Detail;
void main() {
    vec3 p = vPos, n = normalize(vNormal), c;
    vec4 m = texture(_GroundMask, (p.xz - _GroundArea.xy) / _GroundArea.z);
    if (n.y < .5) { // quay wall: courses of stone
        float row = floor(p.y * 2.5), brick = fract((p.x + p.z) * .55 + row * .5);
        c = _Cobble.rgb * (.62 + .1 * fract(sin(row * 7. + floor((p.x + p.z) * .55 + row * .5)) * 91.)) * (brick < .04 || fract(p.y * 2.5) < .1 ? .75 : 1.);
        oColor = vec4(Air(Toon(c, n, p, 0.), p), 1); return;
    }
    vec4 d = texture(_Detail, p.xz / 8.); float big = texture(_Detail, p.xz / 53.).a, mid = texture(_Detail, p.xz / 21. + .3).a;
    float e = (d.a - .5) * .55;
    c = mix(_Grass.rgb, _GrassLight.rgb, smoothstep(.49, .51, big * .6 + mid * .4));
    c *= 1. - .13 * d.r;
    float dirt = smoothstep(.46, .5, m.g + e), stone = smoothstep(.47, .5, m.r + e * .6), wood = smoothstep(.48, .52, m.b);
    c = mix(c, _Grass.rgb * .78, smoothstep(.34, .4, max(m.g, m.r) + e) * (1. - step(.6, m.b))); // a dark rim of turf
    c = mix(c, _Dirt.rgb * (.93 + .1 * step(.52, mid)), dirt);
    vec3 joint = mix(_Cobble.rgb * .8, _Grass.rgb * .8, smoothstep(.56, .64, mid) * .7); // here and there overgrown
    c = mix(c, mix(joint, _Cobble.rgb * (.94 + .2 * (d.g - .5)), smoothstep(.04, .1, d.g)) * (.95 + .1 * step(.5, big)), stone);
    c = mix(c, _Planks.rgb * mix(.7, .85 + .3 * d.b, step(.02, d.b)), wood);
    c *= mix(vec3(1), vec3(.66, .6, .8), m.a * .9 * step(-.1, p.y));
    c = mix(c, _Dirt.rgb * vec3(1.08, 1.1, 1.12), smoothstep(-.1, -.2, p.y + (d.a - .5) * .15));
    oColor = vec4(Air(Toon(c, n, p, 0.), p), 1);
})";
const char* const Water = R"(
uniform sampler2D _GroundMask, _Detail;
void main() {
    vec3 p = vPos; vec2 t = _Time.xx * vec2(.02, .013), at = (p.xz - _GroundArea.xy) / _GroundArea.z;
    float shore = texture(_GroundMask, at).a;
    if (any(greaterThan(abs(at - .5), vec2(.496)))) shore = 0.;
    float a = texture(_Detail, p.xz / 17. + t).a, b = texture(_Detail, p.zx / 11. - t).a;
    vec3 c = mix(_WaterDeep.rgb, _Water.rgb, smoothstep(.05, .55, shore + (a - .5) * .3));
    float w = abs(a - b) + smoothstep(90., 240., distance(p, _Eye.xyz)) * .02, far = smoothstep(90., 300., distance(p, _Eye.xyz));
    a = mix(a, .5, far); b = mix(b, .5, far);
    c = mix(c, _Water.rgb * 1.18, smoothstep(.022, .012, w) * .65);
    c = mix(c, _Foam.rgb, smoothstep(.6, .64, shore + (a - .5) * .35));
    c = mix(c, _Foam.rgb, smoothstep(.03, .02, abs(shore + (b - .5) * .2 - .42 - .03 * sin(_Time.x))) * .6);
    float l = Lighted(p, vec3(0, 1, 0));
    oColor = vec4(Air(c * mix(_ShadeColor.rgb * 1.25, _SunColor.rgb, l), p), 1);
})";
const char* const Sky = R"(
uniform sampler2D _Detail;
void main() {
    vec4 f = _InverseVP * vec4(vLocal.xy, 1, 1); vec3 d = normalize(f.xyz / f.w - _Eye.xyz);
    float h = max(d.y, 0.);
    vec3 c = mix(_FogColor.rgb, _SkyColor.rgb, smoothstep(0., .35, h));
    float n = texture(_Detail, d.xz / (h + .12) * .12).a * .65 + texture(_Detail, d.xz / (h + .12) * .31).a * .35;
    c = mix(c, vec3(1), smoothstep(.55, .58, n) * smoothstep(.02, .12, h) * .85);
    oColor = vec4(c, 1);
})";
const char* const Picture = R"(
uniform sampler2D _MainTex;
void main() { oColor = texture(_MainTex, vLocal.xy * .5 + .5); })";

std::string Constants(const common::EnumNameList& names) { // the same names in a program
    std::string text;
    for (int64_t value : names.Values)
        text += common::Format("const int {0} = {1};\n", common::EnumToText(names, value), value);
    return text;
}

} // namespace

void AddOwnShaders() {
    AddProgram("lit", Lit);
    AddProgram("lit, cut", Lit, "#define CUT\n");
    AddProgram("lit, scanned", Lit, "#define SCAN\n");
    AddProgram("lit, dissolving", Lit, "#define DISSOLVE\n"); // costs early depth tests: only what dissolves has it
    AddProgram("lit, drifting", Lit, "#define DISSOLVE\n#define DRIFT\n");
    AddProgram("lit, sparse", Lit, "#define SPARSE\n"); // fades without what lies behind having been drawn
    AddProgram("outline", Outline, "#define OUTLINE\n");
    AddProgram("outline, cut", Outline, "#define OUTLINE\n#define CUT\n");
    AddProgram("occlusion", Occlusion);
    AddProgram("depth", Depth);
    AddProgram("light", Light);
    AddProgram("facing", ParticleText, "#define FACING\n" + Constants(EnumNames(ParticleShape())));
    AddProgram("ribbon", Ribbon, "#define RIBBON\n");
    AddProgram("mark", MarkText, "#define MARK\n" + Constants(EnumNames(MarkShape())));
    AddProgram("ground", Ground);
    AddProgram("water", Water);
    AddProgram("sky", Sky, "#define FULL\n");
    AddProgram("picture", Picture, "#define FULL\n");

    const PassState strokes{.Depth = Compare::Greater, .DepthWrite = false}, shell{.Sides = Cull::Front},
        onlyDepth{.ColorWrite = false}, glow{.DepthWrite = false, .Mix = Blend::Over},
        flat{.DepthWrite = false, .Mix = Blend::Over, .Sides = Cull::None};
    const std::vector<PropertyId> surface{BaseColor,    BlinkColor,   BlinkIntensity, GlowColor,
                                          OutlineColor, DissolveClip, Sway,           Property("_EnableGlow")};
    AddShader({.Name = "Lit",
               .Passes = {{"ToonRender",
                           "lit",
                           {},
                           {{Keyword("ENABLE_DISLOVE_VERTEX"), "lit, drifting"},
                            {Keywords::Dissolve, "lit, dissolving"},
                            {Keywords::Cut, "lit, cut"},
                            {Keyword("ENABLE_SCAN"), "lit, scanned"}}},
                          {"ToonShadow", "depth"},
                          {"ToonOutline", "outline", shell, {{Keywords::Cut, "outline, cut"}}},
                          {"ToonOcclusion", "occlusion", strokes},
                          {"ToonDepth", "depth", onlyDepth}},
               .Properties = surface,
               .KeywordMask = Keywords::Outline});
    AddShader({.Name = "Grass", .Passes = {{"ToonRender", "lit, sparse"}}, .Properties = surface, .RenderQueue = 2050});
    AddShader({.Name = "Light",
               .Passes = {{"ToonRender", "light", glow}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3410});
    AddShader({.Name = "Particle",
               .Passes = {{"ToonRender", "facing", flat}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3410});
    AddShader({.Name = "Line",
               .Passes = {{"ToonRender", "ribbon", flat}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3400});
    AddShader(
        {.Name = "Mark", .Passes = {{"ToonRender", "mark", flat}}, .Properties = {BaseColor}, .RenderQueue = 3000});
    AddShader(
        {.Name = "Picture",
         .Passes = {{"ToonRender", "picture", {.Depth = Compare::Always, .DepthWrite = false, .Sides = Cull::None}}},
         .Properties = {Property("_MainTex")}});
    AddShader({.Name = "Ground", .Passes = {{"ToonRender", "ground"}}, .Properties = {}, .RenderQueue = 2100});
    AddShader({.Name = "Water", .Passes = {{"ToonRender", "water"}}, .Properties = {}, .RenderQueue = 2200});
}

} // namespace engine
