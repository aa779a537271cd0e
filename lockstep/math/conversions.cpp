#include "lockstep/math/conversions.h"

#include <charconv>
#include <cmath>

#include "common/errors.h"

namespace lockstep {

namespace {

constexpr int FractionDigits = 14;

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string_view Trim(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    return text;
}

[[noreturn]] void Refuse(std::string_view text) {
    throw common::FormatError("\"" + std::string(text) + "\" is not a number");
}

} // namespace

FixedNum ParseFixedNum(std::string_view given) {
    std::string_view text = Trim(given);
    if (text.empty()) return 0;
    bool isNegative = text.front() == '-';
    if (isNegative || text.front() == '+') text.remove_prefix(1);

    int exponent = 0;
    if (size_t at = text.find_first_of("eE"); at != text.npos) {
        std::string_view tail = text.substr(at + 1);
        if (!tail.empty() && tail.front() == '+') tail.remove_prefix(1);
        auto [end, error] = std::from_chars(tail.data(), tail.data() + tail.size(), exponent);
        if (error != std::errc() || end != tail.data() + tail.size() || exponent < -99 || exponent > 99) Refuse(given);
        text = text.substr(0, at);
    }

    std::string digits;
    int whole = -1; // number of digits before the decimal point
    for (char c : text) {
        if (c == '.' && whole < 0)
            whole = int(digits.size());
        else if (IsDigit(c))
            digits += c;
        else
            Refuse(given);
    }
    if (digits.empty()) Refuse(given);
    if (whole < 0) whole = int(digits.size());
    whole += exponent;
    if (whole < 0) {
        digits.insert(0, size_t(-whole), '0');
        whole = 0;
    }
    if (whole > int(digits.size())) digits.append(size_t(whole) - digits.size(), '0');

    constexpr uint64_t limit = uint64_t(1) << 63;
    uint64_t raw = 0;
    for (int i = 0; i < whole; ++i) {
        raw = raw * 10 + uint64_t(digits[size_t(i)] - '0');
        if (raw > limit >> 16) throw common::OverflowError("\"" + std::string(given) + "\" is too large a number");
    }
    uint64_t fraction = 0, scale = 1;
    for (size_t i = size_t(whole); i < digits.size() && i < size_t(whole + FractionDigits); ++i, scale *= 10)
        fraction = fraction * 10 + uint64_t(digits[i] - '0');
    raw = (raw << 16) + uint64_t(((unsigned __int128)fraction * 65536 + scale / 2) / scale);
    if (raw > limit - !isNegative) throw common::OverflowError("\"" + std::string(given) + "\" is too large a number");
    return FixedNum::FromRaw(int64_t(isNegative ? 0 - raw : raw));
}

FixedNum FromFloat(float value) {
    if (std::isnan(value)) return 0;
    float raw = value * 65536.0f;
    if (raw >= 9223372036854775808.0f) return FixedNum::Max();
    return raw <= -9223372036854775808.0f ? FixedNum::Min() : FixedNum::FromRaw(int64_t(raw));
}

std::string FloatToText(float value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    if (value == 0) return "0";
    char text[32];
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, 7).ptr;
    for (char* c = text; c != end; ++c)
        if (*c == 'e') *c = 'E';
    return std::string(text, end);
}

} // namespace lockstep
