#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/frame.h"

// Weighted draws as the loot tables make them.
namespace sim {

// One draw from the frame's generator in [0, all weights): the first entry whose running weight exceeds it, or -1. The
// draw is made even when there is nothing to draw from.
template <class Weight>
int DrawWeighted(Frame& f, int count, Weight&& weight) {
    int32_t sum = 0;
    for (int i = 0; i < count; ++i) sum += weight(i);
    int32_t drawn = f.RNGNext(0, sum);
    int32_t running = 0;
    for (int i = 0; i < count; ++i)
        if (drawn < (running += weight(i))) return i;
    return -1;
}

void LogNothingToDraw(std::string_view who); // once per process and caller

} // namespace sim
