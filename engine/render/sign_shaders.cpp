#include "engine/render/shader_text.h"

// Shaders of vector shapes: ground marks and flat particles. Shape names are those of MarkShape and ParticleShape.
namespace engine {

const char* const MarkShapesText = R"(
// A point within a shape. Rim: distance inwards from the rim. Filled: 0 at the start of the fill direction, 1 at its
// end. The functions take its position relative to the centre (at) and half of the shape's size (half_), in units.
struct Place { float Rim, Filled; };
Place InRound(vec2 at, vec2 half_) {
    float away = length(at / half_);
    return Place((1. - away) * min(half_.x, half_.y), away);
}
Place InSector(vec2 at, vec2 half_, float degrees_) { // starts at its tip
    vec2 way = vec2(at.x, at.y + half_.y);
    float reach = 2. * half_.y, far = length(way), aside = radians(degrees_ * .5) - abs(atan(way.x, way.y));
    return Place(min(reach - far, far * sin(clamp(aside, -1.5, 1.5))), far / reach);
}
Place InBox(vec2 at, vec2 half_) {
    vec2 inwards = half_ - abs(at);
    return Place(min(inwards.x, inwards.y), (at.y + half_.y) / (2. * half_.y));
}
Place InArrow(vec2 at, vec2 half_) {
    float head = half_.x * 1.2, fromTip = half_.y - at.y, side = abs(at.x);
    float rim = fromTip < head ? (fromTip / head * half_.x - side) * .7 : min(half_.x * .5 - side, at.y + half_.y);
    return Place(rim, (at.y + half_.y) / (2. * half_.y));
}
)";

const char* const MarkText = R"(
vec4 Painted(vec3 color, float alpha) { return vec4(Air(color, vPos) * alpha, alpha); }
vec4 ScorchAt(vec2 at, vec2 half_) {
    float angle = atan(at.y, at.x);
    float jag = .75 + .12 * sin(angle * 5. + 1.) + .1 * sin(angle * 11.) + .05 * sin(angle * 23. + 2.);
    return Painted(vTint.rgb, smoothstep(jag, jag - .3, length(at / half_)) * vTint.a);
}
vec4 ClockAt(vec2 at, float border, float pieces, float filled, float blur) { // a ring that fills clockwise
    const float Whole = 6.2831853;
    float turn = fract(atan(at.x, at.y) / Whole + 1.);
    float toGap = (.5 - abs(fract(turn * pieces) - .5)) / pieces * Whole * length(at);
    vec4 color = turn <= filled ? vGlow : vTint;
    return Painted(color.rgb, border * color.a * (pieces < 1.5 ? 1. : smoothstep(.02, .02 + blur, toGap)));
}

void main() {
    vec2 at = vLocal.xy, half_ = vNormal.xy;
    int shape = int(vLocal.z + .5);
    float edge = vNormal.z, filled = vFx.y, angleOrPieces = vBlink.x;
    if (shape == Scorch) { oColor = ScorchAt(at, half_); return; }
    Place place = shape == Sector  ? InSector(at, half_, angleOrPieces)
                  : shape == Box   ? InBox(at, half_)
                  : shape == Arrow ? InArrow(at, half_)
                                   : InRound(at, half_);
    float blur = fwidth(place.Rim) + 1e-4, inside = smoothstep(0., blur, place.Rim);
    float border = inside * (1. - smoothstep(edge, edge + blur, place.Rim));
    if (shape == Clock) oColor = ClockAt(at, border, max(angleOrPieces, 1.), filled, blur);
    else if (shape == Ring) oColor = Painted(vTint.rgb, border * vTint.a);
    else {
        float body = inside * (place.Filled <= filled ? 1. : .35) * vTint.a;
        oColor = Painted(mix(vTint.rgb, vGlow.rgb, border), max(border * vGlow.a, body * (1. - border)));
    }
})";

const char* const ParticleText = R"(
void main() {
    vec2 at = vLocal.xy;
    float away = length(at), blur = fwidth(away) * 1.2, alpha, white = 0.;
    int shape = int(vFx.z + .5);
    if (shape == Glow) alpha = pow(max(0., 1. - away), 1.8);
    else if (shape == Disc) alpha = smoothstep(1., 1. - blur, away);
    else if (shape == Ring) alpha = smoothstep(1., 1. - blur, away) * smoothstep(.72 - blur, .72, away);
    else if (shape == Star) {
        float edge = mix(.42, 1., pow(abs(cos(atan(at.y, at.x) * 2.)), 3.));
        alpha = smoothstep(edge, edge - .08, away);
        white = smoothstep(.5, .1, away) * .7;
    } else { // a streak
        alpha = smoothstep(1., .2, abs(at.x)) * smoothstep(1., .55, abs(at.y));
        white = smoothstep(.5, 0., abs(at.x)) * .6;
    }
    alpha *= vTint.a;
    oColor = vec4(mix(vTint.rgb, vec3(1), white) * alpha, vFx.x * alpha);
})";

} // namespace engine
