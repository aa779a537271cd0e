#include "common/format.h"

#include <charconv>
#include <cstdio>

#include "common/errors.h"

namespace common {

void FormatArg::AppendTo(std::string& out, std::string_view spec) const {
    char buffer[64];
    switch (m_kind) {
    case Kind::Text:
        out.append(m_isOwned ? std::string_view(m_owned) : m_text);
        return;
    case Kind::Bool:
        out.append(m_number ? "True" : "False");
        return;
    case Kind::Int:
    case Kind::UInt: {
        // D2: at least two digits. X, X8: hexadecimal.
        char kind = spec.empty() ? 'D' : char(spec[0] & ~0x20);
        int width = 0;
        if (spec.size() > 1) std::from_chars(spec.data() + 1, spec.data() + spec.size(), width);
        if (kind == 'F' || kind == 'N') {
            out.append(std::to_string(m_number));
            if (width > 0) out.append(".").append(size_t(width), '0');
            return;
        }
        if (kind != 'D' && kind != 'X') throw FormatError("Format specifier was invalid.");
        bool negative = m_kind == Kind::Int && m_number < 0 && kind == 'D';
        uint64_t magnitude = negative ? 0 - uint64_t(m_number) : uint64_t(m_number);
        auto end = std::to_chars(buffer, buffer + sizeof buffer, magnitude, kind == 'X' ? 16 : 10).ptr;
        if (negative) out.push_back('-');
        if (end - buffer < width) out.append(size_t(width - (end - buffer)), '0');
        for (char* c = buffer; c < end; ++c) out.push_back(kind == 'X' && *c >= 'a' ? char(*c - 32) : *c);
        return;
    }
    case Kind::Real:
    case Kind::Single: {
        int digits = 0;
        if (!spec.empty() && (spec[0] == 'F' || spec[0] == 'f')) {
            digits = 2;
            if (spec.size() > 1) std::from_chars(spec.data() + 1, spec.data() + spec.size(), digits);
            std::snprintf(buffer, sizeof buffer, "%.*f", digits, m_real);
        } else {
            std::snprintf(buffer, sizeof buffer, "%.*G", m_kind == Kind::Single ? 7 : 15, m_real);
        }
        out.append(buffer);
        return;
    }
    }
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
