#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "lockstep/frame/event.h"
#include "lockstep/frame/input.h"

namespace lockstep {

class FrameCore;

// Maps an event of a predicted tick to a key of the feedback that the view gives at once. Events with the same key are
// one. 0: no feedback before the event is verified.
using FeedbackKey = std::function<uint64_t(const SimEventBase&)>;

// Called before each predicted tick, to apply inputs that the frame's systems leave out, such as the player's aim.
using PredictionHook = std::function<void(FrameCore& predicted, const TickInputs& next)>;

// The predicted events that the view was given and that aren't verified yet. Each is delivered once, even if its tick
// is predicted several times, if it is verified some ticks earlier or later, or if the command behind it arrived late
// and was retransmitted. An event that the next prediction doesn't repeat was a misprediction and is dropped.
class PredictedEvents {
  public:
    void Begin() { ++m_round; } // before a prediction starts again from the verified frame
    void End();                 // after a prediction has reached its last tick
    void Clear() { m_delivered.clear(); }
    // For a predicted event: whether to deliver it. Records it.
    bool IsNew(uint64_t key, int tick);
    // For a verified event: whether the view was given it already. Removes it.
    bool TakeVerified(uint64_t key, int tick);

  private:
    struct Event {
        uint64_t Key;
        int Tick;
        int Round; // the last prediction in which the event occurred
    };
    static constexpr int MaxTickDifference = 15; // ticks: events with the same key that are further apart are two
    std::vector<Event> m_delivered;              // in order of delivery
    int m_round = 0;
};

} // namespace lockstep
