#pragma once
// One vertex shader for everything, one light function for every material.
namespace engine {
inline const char* const VertexShader = R"(
layout(location=0) in vec3 aPos; layout(location=1) in vec3 aNormal; layout(location=2) in float aJoint;
layout(location=3) in vec4 aColor;
layout(location=4) in vec4 iX; layout(location=5) in vec4 iY; layout(location=6) in vec4 iZ;
layout(location=7) in vec4 iFx; layout(location=8) in vec4 iColor; layout(location=9) in vec4 iBlink;
layout(location=10) in vec4 iGlow; layout(location=11) in vec4 iOutline;
uniform mat4 _ViewProjection; uniform vec4 _Time, _OutlineWidth;
uniform highp sampler2D _Joints;
out vec3 vPos, vNormal; out vec4 vColor, vTint, vFx, vBlink, vGlow; out vec3 vLocal;
void main() {
#ifdef BAR
    vPos = aPos; vTint = iColor; vFx = iX;
    gl_Position = vec4(iX.xy + aPos.xy * iX.zw, 0, 1);
    return;
#endif
    vec4 p = vec4(aPos, 1); vec3 n = aNormal;
    if (iFx.w >= 0.) {
        int j = int(iFx.w + aJoint + .5); ivec2 t = ivec2(j % 256 * 3, j / 256);
        vec4 x = texelFetch(_Joints, t, 0), y = texelFetch(_Joints, t + ivec2(1, 0), 0), z = texelFetch(_Joints, t + ivec2(2, 0), 0);
        p = vec4(dot(x, p), dot(y, p), dot(z, p), 1); n = vec3(dot(x.xyz, n), dot(y.xyz, n), dot(z.xyz, n));
    }
    vec3 w = vec3(dot(iX, p), dot(iY, p), dot(iZ, p));
    n = normalize(vec3(dot(iX.xyz, n), dot(iY.xyz, n), dot(iZ.xyz, n)));
    w.xz += sin(_Time.x * 2. + w.x * .6 + w.z * .9) * .05 * iFx.z * max(aPos.y, 0.);
#ifdef OUTLINE
    w += n * _OutlineWidth.x * (1. + iOutline.a) * (_ViewProjection * vec4(w, 1)).w;
#endif
    vPos = w; vNormal = n; vColor = aColor; vTint = iColor; vFx = iFx; vBlink = iBlink; vGlow = iGlow; vLocal = aPos;
    gl_Position = _ViewProjection * vec4(w, 1);
#ifdef OUTLINE
    vGlow = iOutline;
#endif
#ifdef SKY
    gl_Position = vec4(aPos.xy, .99999, 1);
#endif
})";

// Three tones: shade, light, and a bright edge against the sky. Shade is a colour, never grey.
inline const char* const World = R"(
in vec3 vPos, vNormal; in vec4 vColor, vTint, vFx, vBlink, vGlow; in vec3 vLocal;
out vec4 oColor;
uniform vec4 _Sun, _SunColor, _ShadeColor, _BounceColor, _Eye, _FogColor, _FogParams, _Time;
uniform vec4 _DamageCirclePositionWS, _DamageCircleColor, _DamageCircleEdgeColor;
uniform mat4 _ShadowVP; uniform sampler2DShadow _ToonShadowMap;
float Lighted(vec3 p, vec3 n) {
    vec4 s = _ShadowVP * vec4(p + n * .06, 1); s.xyz = s.xyz * .5 + .5;
    if (any(greaterThan(abs(s.xy - .5), vec2(.495)))) return 1.;
    float t = 1.1 / float(textureSize(_ToonShadowMap, 0).x); s.z -= .0012;
#ifdef CHEAP
    return texture(_ToonShadowMap, s.xyz);
#else
    return .25 * (texture(_ToonShadowMap, s.xyz + vec3(-t, -t * .4, 0)) + texture(_ToonShadowMap, s.xyz + vec3(t * .4, -t, 0))
                + texture(_ToonShadowMap, s.xyz + vec3(t, t * .4, 0)) + texture(_ToonShadowMap, s.xyz + vec3(-t * .4, t, 0)));
#endif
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
vec3 Air(vec3 c, vec3 p) {
    float r = distance(p.xz, _DamageCirclePositionWS.xz) - _DamageCirclePositionWS.w;
    if (_DamageCirclePositionWS.w > 0.) {
        c = mix(c, (c * .82 + .06) * _DamageCircleColor.rgb, smoothstep(0., .15, r) * (1. - .75 * smoothstep(10., 70., r)));
        c = mix(c, _DamageCircleEdgeColor.rgb, smoothstep(.35, .25, abs(r)) + .35 * smoothstep(1.6, 0., abs(r)));
    }
    float d = distance(p, _Eye.xyz);
    return mix(c, _FogColor.rgb, min(.92, 1. - exp(-max(0., d - _FogParams.x) * _FogParams.y)));
}
)";

inline const char* const LitFragment = R"(
void main() {
    if (vFx.y > 0.) { // dissolve
        float n = fract(sin(dot(floor(vLocal * 14.), vec3(12.9, 78.2, 37.7))) * 43758.5);
        if (n < vFx.y) discard;
    }
    vec3 c = vColor.rgb * vTint.rgb;
    vec3 o = mix(Toon(c, normalize(vNormal), vPos, vFx.w >= 0. ? 1. : .25), c * 1.15, vColor.a);
    o = mix(o, vBlink.rgb, min(vBlink.a * 1.4, .85));
    o += vGlow.rgb * vGlow.a * smoothstep(.25, .9, 1. - dot(normalize(vNormal), normalize(_Eye.xyz - vPos))) * 1.5;
    oColor = vec4(Air(o, vPos), 1) * vTint.a;
})";
inline const char* const OutlineFragment = R"(
void main() { if (vFx.y > 0.) discard; oColor = vec4(Air(mix(vColor.rgb * vTint.rgb * vec3(.2, .16, .26), vGlow.rgb, vGlow.a), vPos), 1) * vTint.a; })";
// What is hidden behind something: diagonal strokes, so that overlapping parts don't add up.
inline const char* const OcclusionFragment = R"(
void main() {
    if (fract((gl_FragCoord.x + gl_FragCoord.y) / 7.) < .45) discard;
    oColor = vec4(mix(vColor.rgb, vec3(1), .35) * vTint.rgb, 1);
})";
inline const char* const GlowFragment = R"(
void main() {
    float f = abs(dot(normalize(vNormal), normalize(_Eye.xyz - vPos)));
    f = mix(smoothstep(.0, 1., f) * smoothstep(.0, .8, f), 1., step(.1, vFx.x)); // light fades to its edge, paint doesn't
    oColor = vec4(vColor.rgb * vTint.rgb * vTint.a * f, vFx.x * vTint.a);
})";
inline const char* const DepthFragment = R"(out vec4 oColor; void main() { oColor = vec4(1); })";
inline const char* const GroundFragment = R"(
uniform sampler2D _GroundMask, _Detail;
uniform vec4 _Grass, _GrassLight, _Cobble, _Dirt, _Planks;
void main() {
    vec3 p = vPos; vec3 n = normalize(vNormal); vec3 c;
    vec4 m = texture(_GroundMask, (p.xz + 128.) / 256.);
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
    c = mix(c, _Cobble.rgb * mix(.8, .94 + .16 * (d.g - .5), smoothstep(.04, .1, d.g)) * (.95 + .1 * step(.5, big)), stone);
    c = mix(c, _Planks.rgb * mix(.7, .85 + .3 * d.b, step(.02, d.b)), wood);
    c *= mix(vec3(1), vec3(.66, .6, .8), m.a * .9 * step(-.1, p.y));
    c = mix(c, _Dirt.rgb * vec3(1.08, 1.1, 1.12), smoothstep(-.1, -.2, p.y + (d.a - .5) * .15));
    oColor = vec4(Air(Toon(c, n, p, 0.), p), 1);
})";
inline const char* const WaterFragment = R"(
uniform sampler2D _GroundMask, _Detail; uniform vec4 _Water, _WaterDeep, _Foam;
void main() {
    vec3 p = vPos; vec2 t = _Time.xx * vec2(.02, .013);
    float shore = texture(_GroundMask, (p.xz + 128.) / 256.).a;
    if (any(greaterThan(abs(p.xz), vec2(127.)))) shore = 0.;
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
inline const char* const SkyFragment = R"(
uniform vec4 _SkyColor; uniform mat4 _InverseVP; uniform sampler2D _Detail;
void main() {
    vec4 f = _InverseVP * vec4(vLocal.xy, 1, 1); vec3 d = normalize(f.xyz / f.w - _Eye.xyz);
    float h = max(d.y, 0.);
    vec3 c = mix(_FogColor.rgb, _SkyColor.rgb, smoothstep(0., .35, h));
    float n = texture(_Detail, d.xz / (h + .12) * .12).a * .65 + texture(_Detail, d.xz / (h + .12) * .31).a * .35;
    c = mix(c, vec3(1), smoothstep(.55, .58, n) * smoothstep(.02, .12, h) * .85);
    oColor = vec4(c, 1);
})";
inline const char* const BarFragment = R"(
in vec3 vPos; in vec4 vTint, vFx; out vec4 oColor;
void main() { oColor = vec4(vTint.rgb, 1) * vTint.a; })";
} // namespace engine
