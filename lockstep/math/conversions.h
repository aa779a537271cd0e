#pragma once
#include <string_view>

#include "lockstep/math/fixed.h"

// Between fixed-point numbers and text or floats: for content files, player lists and the view, never inside a tick's
// rules.
namespace lockstep {

// White space around is ignored and "" is 0. Digits with at most one point, or the exponent form that floats are
// written in; 14 digits behind the point count, rounded to the nearest 1/65536. Throws FormatError and OverflowError.
FixedNum ParseFixedNum(std::string_view text);

inline float ToFloat(FixedNum value) { return float(value.Raw) * (1.0f / 65536.0f); }
FixedNum FromFloat(float value); // towards zero
// What a float prints as with at most 7 digits, "." as the point: 1.5, 3.333333, 1.525879E-05.
std::string FloatToText(float value);

} // namespace lockstep
