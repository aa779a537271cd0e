#include "common/text.h"

#include <fast_float/fast_float.h>

#include <algorithm>
#include <cctype>
#include <cstdint>

namespace common {

static constexpr std::string_view Blanks = " \t\r\n\v\f";

std::string_view Trim(std::string_view text) {
    const size_t first = text.find_first_not_of(Blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(Blanks) - first + 1);
}

bool IsBlank(std::string_view text) { return text.find_first_not_of(Blanks) == text.npos; }

std::vector<std::string> Split(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        pieces.emplace_back(text.substr(0, end));
    pieces.emplace_back(text);
    return pieces;
}

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    auto same = [](char x, char y) { return std::tolower(uint8_t(x)) == std::tolower(uint8_t(y)); };
    return std::ranges::equal(a, b, same);
}

template <class T>
static size_t ReadRealAs(std::string_view text, T* value) {
    // Ignores the error code: newer releases of the library report numbers out of range as errors, but still set the
    // value and length.
    return size_t(fast_float::from_chars(text.data(), text.data() + text.size(), *value).ptr - text.data());
}
size_t ReadReal(std::string_view text, float* value) { return ReadRealAs(text, value); }
size_t ReadReal(std::string_view text, double* value) { return ReadRealAs(text, value); }

} // namespace common
