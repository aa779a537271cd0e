#pragma once
#include <memory>
#include <utility>

#include "sim/model/frame.h"

// The versus mode: two sides gather fruit and settle it for points. Its phases deal the fruits' prices anew and may
// begin with a ban on picking.
namespace sim::VersusSystem {

void Init(Frame& frame);
bool IsInBan(ThreadFrameView frame);        // no fruit may be picked
void CheckScore(Frame& frame);              // ends the game when a squad has reached the target
void VersusEnd(Frame& frame, int32_t code); // in training scenes the view hears the code and starts over

// Squads with an odd flag are the red side, the others the blue one.
inline bool IsRed(int32_t flag) { return flag % 2 != 0; }
struct Scores {
    int32_t Even = 0, Odd = 0;
};
Scores CalcScore(ThreadFrameView frame);

// With the frame's generator: simulation thread only.
template <class T>
void Shuffle(Frame& frame, T* items, int32_t length) {
    for (int32_t i = length; i > 1; --i) std::swap(items[frame.RNGNext(0, i)], items[i - 1]);
}

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::VersusSystem
