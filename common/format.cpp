#include "common/format.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "common/errors.h"

namespace common {

namespace {

void GroupThousands(std::string& number) {
    size_t first = number.starts_with('-') ? 1 : 0;
    for (size_t i = std::min(number.find('.'), number.size()); i > first + 3;) number.insert(i -= 3, ",");
}

// D: minimum number of digits. X: hexadecimal. F, N: number of zeros after the decimal point.
std::string IntegerText(int64_t value, bool isUnsigned, char kind, int digits) {
    if (kind != 0 && kind != 'D' && kind != 'X' && kind != 'F' && kind != 'N')
        throw FormatError("Format specifier was invalid.");
    bool negative = !isUnsigned && value < 0 && kind != 'X';
    char buffer[32];
    char* end = std::to_chars(buffer, buffer + sizeof buffer, negative ? 0 - uint64_t(value) : uint64_t(value),
                              kind == 'X' ? 16 : 10)
                    .ptr;
    std::string text(buffer, end);
    if (kind == 'X')
        std::transform(text.begin(), text.end(), text.begin(), [](char c) { return c >= 'a' ? char(c - 32) : c; });
    if (kind == 'F' || kind == 'N') {
        if (digits != 0) text.append(".").append(size_t(digits < 0 ? 2 : digits), '0');
    } else if (digits > int(text.size())) {
        text.insert(0, size_t(digits) - text.size(), '0');
    }
    if (negative) text.insert(0, "-");
    return text;
}

std::string RealText(double value, bool isSingle, char kind, int digits) {
    if (kind != 0 && kind != 'F' && kind != 'N') throw FormatError("Format specifier was invalid.");
    char buffer[400]; // the largest double has 309 digits before the decimal point
    if (kind == 0)
        std::snprintf(buffer, sizeof buffer, "%.*G", isSingle ? 7 : 15, value);
    else
        std::snprintf(buffer, sizeof buffer, "%.*f", digits < 0 ? 2 : digits, value);
    return buffer;
}

} // namespace

void FormatArg::AppendTo(std::string& out, std::string_view spec) const {
    if (m_kind == Kind::Text) {
        out.append(m_isOwned ? std::string_view(m_owned) : m_text);
        return;
    }
    if (m_kind == Kind::Bool) {
        out.append(m_number ? "True" : "False");
        return;
    }
    char kind = spec.empty() ? 0 : char(spec[0] & ~0x20);
    int digits = -1;
    if (spec.size() > 1) std::from_chars(spec.data() + 1, spec.data() + spec.size(), digits);
    digits = std::min(digits, 60);
    bool isReal = m_kind == Kind::Real || m_kind == Kind::Single;
    std::string text = isReal ? RealText(m_real, m_kind == Kind::Single, kind, digits)
                              : IntegerText(m_number, m_kind == Kind::UInt, kind, digits);
    if (kind == 'N') GroupThousands(text);
    out.append(text);
}

std::string FormatList(std::string_view text, std::span<const FormatArg> args) {
    std::string out;
    out.reserve(text.size() + args.size() * 8);
    for (size_t i = 0; i < text.size();) {
        char c = text[i++];
        if ((c == '{' || c == '}') && i < text.size() && text[i] == c) {
            out.push_back(c);
            ++i;
            continue;
        }
        if (c != '{') {
            if (c == '}') throw FormatError("Input string was not in a correct format.");
            out.push_back(c);
            continue;
        }
        size_t close = text.find('}', i);
        if (close == std::string_view::npos) throw FormatError("Input string was not in a correct format.");
        std::string_view place = text.substr(i, close - i), spec;
        if (size_t colon = place.find(':'); colon != std::string_view::npos) {
            spec = place.substr(colon + 1);
            place = place.substr(0, colon);
        }
        size_t index = 0;
        auto [end, error] = std::from_chars(place.data(), place.data() + place.size(), index);
        if (error != std::errc() || end != place.data() + place.size())
            throw FormatError("Input string was not in a correct format.");
        if (index >= args.size())
            throw FormatError(
                "Index (zero based) must be greater than or equal to zero and less than the size of the argument "
                "list.");
        args[index].AppendTo(out, spec);
        i = close + 1;
    }
    return out;
}

} // namespace common
