#include "engine/render/shader_text.h"

namespace engine {

// Variants: OUTLINE enlarges the mesh along its normals. FACING, RIBBON and MARK place a square facing the camera,
// between two points, or on the ground. FULL covers the screen. SHELLS offsets each instance further outwards, for
// layered effects. MIRRORED draws the reflection in the water.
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
uniform vec4 _DissolveDir; // xyz: direction, scaled by one over the model's length; w: start offset
out vec2 vGoes; // x: order of dissolving, 0 first, 1 last, -1 random; y: progress of the drift, 0 to 1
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
    // iX: position, size. iY: stretch direction, angle. iZ.x: shape.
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
    // iX, iY: both ends with their widths. iZ, iFx: previous and next point, for mitred corners; iFx.w: flat.
    bool end = aPos.y > 0.; vec3 here = end ? iY.xyz : iX.xyz;
    vec3 look = iFx.w > 0. ? vec3(0, -1, 0) : normalize(here - _Eye.xyz), along = iY.xyz - iX.xyz;
    vec3 other = end ? iFx.xyz - iY.xyz : iX.xyz - iZ.xyz;
    vec3 own = normalize(cross(along, look)), next = length(other) > 1e-5 ? normalize(cross(other, look)) : own;
    vec3 side = dot(own, next) > -.5 ? normalize(own + next) : own;
    vPos = here + side * aPos.x * .5 * (end ? iY.w : iX.w) / max(dot(side, own), .5);
    vTint = end ? iGlow : iBase; vFx = vec4(iBlink.x, 0, 0, -1);
    gl_Position = _ViewProjection * vec4(vPos, 1);
#elif defined(MARK)
    // The matrix's second column is unused for horizontal squares and holds: shape, edge, angle.
    vec3 axisX = vec3(iX.x, iY.x, iZ.x), axisZ = vec3(iX.z, iY.z, iZ.z);
    vPos = vec3(iX.w, iY.w, iZ.w) + axisX * aPos.x * .5 + axisZ * aPos.y * .5;
    vLocal = vec3(aPos.x * length(axisX) * .5, aPos.y * length(axisZ) * .5, iX.y);
    vNormal = vec3(length(axisX) * .5, length(axisZ) * .5, iY.y); vBlink = vec4(iZ.y); vGlow = iOutline;
    gl_Position = _ViewProjection * vec4(vPos, 1);
#else
    vec4 at = vec4(aPos, 1); vec3 normal = aNormal;
    if (iFx.w >= 0.) {
        int joint = int(iFx.w + aJoint + .5);
        vec4 rowX = Joint(joint, 0), rowY = Joint(joint, 1), rowZ = Joint(joint, 2);
        at = vec4(dot(rowX, at), dot(rowY, at), dot(rowZ, at), 1);
        normal = vec3(dot(rowX.xyz, normal), dot(rowY.xyz, normal), dot(rowZ.xyz, normal));
    }
#ifdef DISSOLVE
    bool hasWay = dot(_DissolveDir.xyz, _DissolveDir.xyz) > 0.;
    vGoes = vec2(hasWay ? clamp(1. + dot(at.xyz, _DissolveDir.xyz) + _DissolveDir.w, 0., 1.) : -1., 0);
#endif
#ifdef DRIFT
    if (hasWay) { // dissolving parts drift against the direction
        float gone = clamp(1. + (iFx.y - vGoes.x) * _DissolveVertexOffset, 0., 1.);
        vGoes.y = pow(gone, max(_DissolveVertexPower, .1)) * step(.01, iFx.y);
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
#ifdef MIRRORED
    // Flattened onto the surface along the line of sight, so that everything above the water covers it.
    world.y = 2. * _GroundArea.w - world.y;
    world = mix(world, _Eye.xyz, (_GroundArea.w + .02 - world.y) / (_Eye.y - world.y));
    vTint.a *= .4;
#endif
    gl_Position = _ViewProjection * vec4(world, 1);
#endif
})";

} // namespace engine
