#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "lockstep/frame/event.h"
#include "lockstep/frame/input.h"

namespace lockstep {

class FrameCore;

// What an event of a predicted tick tells the view at once; events that say the same thing are one. 0: nothing, it
// waits for its verified tick.
using FirstAnswer = std::function<uint64_t(const SimEventBase&)>;

// Tells a guess what its rules don't take from a player's inputs, before each of its ticks.
using Foresight = std::function<void(FrameCore& guess, const TickInputs& next)>;

// The first answers that the view has heard and that aren't verified yet. Each is heard once: also when its tick is
// predicted many times, when it comes true some ticks earlier or later, or when the command behind it came too late and
// went out again. What the next prediction doesn't say any more was wrong, and is forgotten without a word.
class HeardGuesses {
  public:
    void Begin() { ++m_round; } // the prediction starts anew
    void End();                 // and has got as far as it should
    void Clear() { m_heard.clear(); }
    bool IsNew(uint64_t answer, int tick);    // of a predicted tick; notes it
    bool TakeTrue(uint64_t answer, int tick); // of a verified one: the view has heard it already

  private:
    struct Guess {
        uint64_t Answer;
        int Tick;
        int Round; // the last prediction that said it
    };
    static constexpr int Apart = 15; // ticks between two of a kind that can't be the same
    std::vector<Guess> m_heard;      // in the order in which they were heard
    int m_round = 0;
};

} // namespace lockstep
