#include "lockstep/math/fixed.h"

namespace lockstep {

std::string ToText(FixedNum value) {
    uint64_t magnitude = value.Raw < 0 ? 0 - uint64_t(value.Raw) : uint64_t(value.Raw);
    std::string text = std::to_string(magnitude >> 16);
    if (value.Raw < 0) text.insert(0, 1, '-');
    uint64_t fraction = magnitude & 0xFFFF;
    if (fraction == 0) return text;
    // Finds the fewest digits that parse back to the same bits; five always do.
    uint64_t digits = 0, scale = 1;
    do {
        scale *= 10;
        digits = (fraction * scale + 0x8000) >> 16;
    } while (((digits << 16) + scale / 2) / scale != fraction);
    std::string tail = std::to_string(scale + digits);
    tail[0] = '.';
    return text + tail;
}

int32_t HashValue(FixedNum value) { return int32_t(uint32_t(value.Raw) ^ uint32_t(uint64_t(value.Raw) >> 32)); }

} // namespace lockstep
