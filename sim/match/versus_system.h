#pragma once
#include <memory>
#include <utility>

#include "sim/model/frame.h"

// The versus mode: two sides collect fruit and settle it for points. Each phase assigns new fruit prices, and can begin
// with a ban on picking fruit.
namespace sim::VersusSystem {

void Init(Frame& frame);
bool IsInBan(ThreadFrameView frame); // picking fruit is banned
void CheckScore(Frame& frame);       // ends the game when a squad has reached the target score
// In training scenes, raises TrainReset with the code instead of ending the game.
void VersusEnd(Frame& frame, int32_t code);

// Squads with an odd flag are the red side, the others the blue side.
inline bool IsRed(int32_t flag) { return flag % 2 != 0; }
struct Scores {
    int32_t Even = 0, Odd = 0;
};
Scores CalcScore(ThreadFrameView frame);

// Draws from the frame's generator: simulation thread only.
template <class T>
void Shuffle(Frame& frame, T* items, int32_t length) {
    for (int32_t i = length; i > 1; --i) std::swap(items[frame.RNGNext(0, i)], items[i - 1]);
}

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::VersusSystem
