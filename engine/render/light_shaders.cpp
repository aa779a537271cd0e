#include "engine/render/shader_text.h"

// Shared functions of fragment shaders: sunlight, shadows, fog and other effects of the air, and cut-outs.
namespace engine {

const char* const FragmentText = R"(
in vec3 vPos, vNormal, vLocal; in vec4 vColor, vTint, vFx, vBlink, vGlow;
out vec4 oColor;
uniform sampler2DShadow _ToonShadowMap;

float Lighted(vec3 place, vec3 normal) { // 0 in shadow, 1 in sunlight
    vec4 onMap = Toon_ShadowMapVP * vec4(place + normal * .06, 1);
    vec3 at = onMap.xyz * .5 + .5;
    if (any(greaterThan(abs(at.xy - .5), vec2(.495)))) return 1.;
    at.z -= .0012;
    if (_GlobalKeywords.z > 0.) return texture(_ToonShadowMap, at);
    float side = 1.1 / float(textureSize(_ToonShadowMap, 0).x), less = side * .4;
    float sum = texture(_ToonShadowMap, at + vec3(-side, -less, 0)) + texture(_ToonShadowMap, at + vec3(less, -side, 0));
    sum += texture(_ToonShadowMap, at + vec3(side, less, 0)) + texture(_ToonShadowMap, at + vec3(-less, side, 0));
    return sum * .25;
}

// Toon shading in three tones: shade, light, and a bright rim. Shade is tinted rather than grey.
vec3 Toon(vec3 color, vec3 normal, vec3 place, float rim) {
    float towardsSun = dot(normal, _Sun.xyz);
    float light = smoothstep(.02, .14, towardsSun) * Lighted(place, normal);
    float highlight = smoothstep(.62, .7, towardsSun) * .13;
    vec3 shade = color * mix(_BounceColor.rgb, _ShadeColor.rgb, normal.y * .5 + .5);
    shade = max(mix(vec3(dot(shade, vec3(.3, .55, .15))), shade, 1.12), 0.); // more saturated, to avoid grey
    vec3 toon = mix(shade, color * _SunColor.rgb * (1. + highlight), light);
    float edge = smoothstep(.62, .72, 1. - dot(normal, normalize(_Eye.xyz - place)));
    return toon + rim * color * edge * (.25 + .35 * light) * smoothstep(-.2, .5, normal.y);
}

// --- Atmosphere: every shader of a world object ends with Air().

float FreeSight(float number) { // viewing distance of the followed player; number: direction in thirds of a degree
    int i = int(mod(number, 1080.));
    return _BlindSpotSample[i / 4][i % 4];
}
vec3 BlindSpots(vec3 color, vec3 place) { // darkens areas that the followed player can't see
    vec2 way = place.xz - _PlayerPositionWS.xz;
    float number = (degrees(atan(way.y, way.x)) + 180.) * 3.;
    float free = min(mix(FreeSight(number), FreeSight(number + 1.), fract(number)),
                     _BlindSpotParam.z > 0. ? _BlindSpotParam.z : 1000.);
    return mix(color, color * _BlindSpotColor.rgb, _BlindSpotColor.a * smoothstep(free, free + .35, length(way)));
}
vec3 DamageCircle(vec3 color, vec3 place) { // pale outside the damage circle, with a bright edge
    float beyond = distance(place.xz, _DamageCirclePositionWS.xz) - _DamageCirclePositionWS.w;
    float edge = max(_DamageCircleOption.x, .01), glow = max(_DamageCircleOption.y, .01);
    float glows = pow(max(0., 1. - abs(beyond) / glow), max(_DamageCircleOption.z, .1));
    float outside = smoothstep(0., .15, beyond) * (1. - .75 * smoothstep(10., 70., beyond));
    color = mix(color, (color * .82 + .06) * _DamageCircleColor.rgb, outside);
    color = mix(color, _DamageCircleGlowColor.rgb, glows * .5 * _DamageCircleGlowColor.a);
    return mix(color, _DamageCircleEdgeColor.rgb, smoothstep(edge, edge * .7, abs(beyond)));
}
vec3 LowFog(vec3 color, vec3 place, float far) {
    float low = exp(-max(0., place.y - _DUV_FogParams.z) * _DUV_FogParams.y);
    float thick = 1. - exp(-_DUV_FogParams.x * max(0., far - _DUV_FogParams.w));
    return mix(color, _DUV_FogColor.rgb, _DUV_FogColor.a * low * thick);
}
vec3 Air(vec3 color, vec3 place) {
    float far = distance(place, _Eye.xyz);
    if (_GlobalKeywords.y > 0.) color = BlindSpots(color, place);
    if (_DamageCirclePositionWS.w > 0.) color = DamageCircle(color, place);
    if (_GlobalKeywords.x > 0.) color = LowFog(color, place, far);
    return mix(color, _FogColor.rgb, min(.92, 1. - exp(-max(0., far - _FogRange.x) * _FogRange.y)));
}

// --- Cut-outs

float Pattern() { // ordered dithering threshold of the pixel, 0 to 1
    ivec2 dot_ = ivec2(gl_FragCoord.xy) & 3;
    int[16] order = int[16](0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5);
    return (float(order[dot_.y * 4 + dot_.x]) + .5) / 16.;
}
float FromSight(vec3 place) { // distance from the line of sight, 1 at the hole's edge
    vec3 way = _InSight.xyz - _Eye.xyz;
    float along = dot(place - _Eye.xyz, way) / dot(way, way);
    return distance(place, _Eye.xyz + way * along) / max(_InSight.w * along, .01);
}
// Cuts a hole into objects between the camera and the player's own hero. Their base stays visible.
void CutOpen(vec3 place) {
    vec3 way = _InSight.xyz - _Eye.xyz;
    float before = dot(_InSight.xz - place.xz, way.xz) / max(length(way.xz), .01); // keeps walls that the hero touches
    float open = smoothstep(1.05, .8, FromSight(place)) * smoothstep(.2, .38, before) * smoothstep(.3, .75, place.y);
    if (open > Pattern()) discard;
}
// Outlines are back faces of an enlarged mesh, which would fill the hole with black, so they are cut, too.
void CutLine(vec3 place) {
    if (smoothstep(1.05, .8, FromSight(place)) > Pattern()) discard;
}
)";

} // namespace engine
