#include "engine/render/shader_text.h"

// Shaders of a map's ground, water and sky. _GroundMask: r stone, g dirt, b planks, a darkening near walls, or on water
// the closeness of the shore. _Detail: the texture of patterns.h.
namespace engine {

const char* const GroundText = R"(
uniform sampler2D _GroundMask, _Detail;
vec3 QuayWall() { // rows of stone blocks
    float row = floor(vPos.y * 2.5), along = (vPos.x + vPos.z) * .55 + row * .5;
    bool isJoint = fract(along) < .04 || fract(vPos.y * 2.5) < .1;
    return _Cobble.rgb * (.62 + .1 * fract(sin(row * 7. + floor(along)) * 91.)) * (isJoint ? .75 : 1.);
}
vec3 Floor() {
    vec4 mask = texture(_GroundMask, (vPos.xz - _GroundArea.xy) / _GroundArea.z);
    vec4 near = texture(_Detail, vPos.xz / 8.);
    float patches = texture(_Detail, vPos.xz / 21. + .3).a, meadows = texture(_Detail, vPos.xz / 53.).a;
    float frayed = (near.a - .5) * .55, soft = max(mask.g, mask.r) + frayed;
    float dirt = smoothstep(.46, .5, mask.g + frayed), stone = smoothstep(.47, .5, mask.r + frayed * .6);

    vec3 color = mix(_Grass.rgb, _GrassLight.rgb, smoothstep(.49, .51, meadows * .6 + patches * .4));
    color *= 1. - .13 * near.r;
    color = mix(color, _Grass.rgb * .78, smoothstep(.34, .4, soft) * (1. - step(.6, mask.b))); // a dark edge of grass
    color = mix(color, _Dirt.rgb * (.93 + .1 * step(.52, patches)), dirt);
    vec3 joint = mix(_Cobble.rgb * .8, _Grass.rgb * .8, smoothstep(.56, .64, patches) * .7); // partly overgrown
    vec3 cobbles = mix(joint, _Cobble.rgb * (.94 + .2 * (near.g - .5)), smoothstep(.04, .1, near.g));
    color = mix(color, cobbles * (.95 + .1 * step(.5, meadows)), stone);
    vec3 planks = _Planks.rgb * mix(.7, .85 + .3 * near.b, step(.02, near.b));
    color = mix(color, planks, smoothstep(.48, .52, mask.b));
    color *= mix(vec3(1), vec3(.66, .6, .8), mask.a * .9 * step(-.1, vPos.y));
    float beach = smoothstep(-.1, -.2, vPos.y + (near.a - .5) * .15);
    return mix(color, _Dirt.rgb * vec3(1.08, 1.1, 1.12), beach);
}
void main() {
    vec3 normal = normalize(vNormal);
    vec3 color;
    if (normal.y < .5) color = QuayWall();
    else color = Floor();
    oColor = vec4(Air(Toon(color, normal, vPos, 0.), vPos), 1);
})";

// Two patterns move across each other; where they are equal, the water has a bright line.
const char* const WaterText = R"(
uniform sampler2D _GroundMask, _Detail;
void main() {
    vec2 drift = _Time.xx * vec2(.02, .013), at = (vPos.xz - _GroundArea.xy) / _GroundArea.z;
    float shore = texture(_GroundMask, at).a;
    if (any(greaterThan(abs(at - .5), vec2(.496)))) shore = 0.; // open sea beyond the map
    float one = texture(_Detail, vPos.xz / 17. + drift).a, other = texture(_Detail, vPos.zx / 11. - drift).a;
    vec3 color = mix(_WaterDeep.rgb, _Water.rgb, smoothstep(.05, .55, shore + (one - .5) * .3));
    float away = distance(vPos, _Eye.xyz), far = smoothstep(90., 300., away); // no waves in the distance
    float apart = abs(one - other) + smoothstep(90., 240., away) * .02;
    one = mix(one, .5, far); other = mix(other, .5, far);
    color = mix(color, _Water.rgb * 1.18, smoothstep(.022, .012, apart) * .65);
    color = mix(color, _Foam.rgb, smoothstep(.6, .64, shore + (one - .5) * .35));
    float wave = abs(shore + (other - .5) * .2 - .42 - .03 * sin(_Time.x)); // moves up and down the beach
    color = mix(color, _Foam.rgb, smoothstep(.03, .02, wave) * .6);
    vec3 light = mix(_ShadeColor.rgb * 1.25, _SunColor.rgb, Lighted(vPos, vec3(0, 1, 0)));
    oColor = vec4(Air(color * light, vPos), 1);
})";

const char* const SkyText = R"(
uniform sampler2D _Detail;
void main() {
    vec4 end = _InverseVP * vec4(vLocal.xy, 1, 1);
    vec3 way = normalize(end.xyz / end.w - _Eye.xyz);
    float height = max(way.y, 0.);
    vec3 color = mix(_FogColor.rgb, _SkyColor.rgb, smoothstep(0., .35, height));
    vec2 at = way.xz / (height + .12);
    float clouds = texture(_Detail, at * .12).a * .65 + texture(_Detail, at * .31).a * .35;
    oColor = vec4(mix(color, vec3(1), smoothstep(.55, .58, clouds) * smoothstep(.02, .12, height) * .85), 1);
})";

} // namespace engine
