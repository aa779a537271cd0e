#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/frame.h"

// Weighted random draws for the loot tables.
namespace sim {

// Draws once from the frame's generator, and returns the index of the chosen entry, or -1 if all weights are 0. It
// always draws, so that the generator advances in any case.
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

void LogNothingToDraw(std::string_view who); // logs once per process and caller

} // namespace sim
