#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace engine {

// Decodes the code point at this offset and advances to the next one. Invalid bytes give U+FFFD.
inline uint32_t NextCodePoint(std::string_view text, size_t& at) {
    uint8_t first = uint8_t(text[at++]);
    if (first < 0x80) return first;
    int more = first >= 0xf0 ? 3 : first >= 0xe0 ? 2 : first >= 0xc0 ? 1 : 0;
    if (more == 0) return 0xfffd;
    uint32_t letter = first & (0x3fu >> more);
    for (; more > 0; --more) {
        if (at >= text.size() || (uint8_t(text[at]) & 0xc0) != 0x80) return 0xfffd;
        letter = letter << 6 | (uint8_t(text[at++]) & 0x3f);
    }
    return letter;
}

inline size_t CodePointCount(std::string_view text) {
    size_t count = 0;
    for (size_t at = 0; at < text.size(); ++count) NextCodePoint(text, at);
    return count;
}

// Offset of the code point that ends at this offset; 0 at the start of the text.
inline size_t PreviousCodePoint(std::string_view text, size_t at) {
    if (at == 0) return 0;
    do --at;
    while (at > 0 && (uint8_t(text[at]) & 0xc0) == 0x80);
    return at;
}

} // namespace engine
