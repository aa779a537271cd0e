#pragma once
#include <cstdint>

namespace wire {

// A season of the pass. The next ones follow without a pause, each as long as this one.
struct Season {
    int32_t Index = 0;
    int64_t Start = 0, End = 0; // Unix time in seconds; End 0: the season doesn't end

    Season At(int64_t now) const {
        if (End <= Start || now < End) return *this;
        const int64_t length = End - Start, later = (now - Start) / length;
        return {Index + int32_t(later), Start + later * length, End + later * length};
    }
};

} // namespace wire
