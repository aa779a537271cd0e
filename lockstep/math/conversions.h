#pragma once
#include <string_view>

#include "lockstep/math/fixed.h"

// Conversions between fixed-point numbers and text or floats, for content files, player lists and the view. The
// simulation must not use them: floats aren't deterministic.
namespace lockstep {

// Parses a decimal number with an optional exponent (1.5E-05), rounded to the nearest 1/65536; 14 digits after the
// point count. Surrounding white space is ignored, and "" is 0. Throws FormatError and OverflowError.
FixedNum ParseFixedNum(std::string_view text);

inline float ToFloat(FixedNum value) { return float(value.Raw) * (1.0f / 65536.0f); }
FixedNum FromFloat(float value); // rounds towards zero
// Formats a float with at most 7 digits and "." as the decimal point: 1.5, 3.333333, 1.525879E-05.
std::string FloatToText(float value);

} // namespace lockstep
