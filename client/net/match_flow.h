#pragma once
#include <cstdint>

#include "common/enum_names.h"

// The player's state on the way from the lobby into an online battle and back, as one state machine. Other names for
// parts of this state (MatchUtils::StartMatchTime, VorlanConstants::InGame, ...) read it from here. Main thread only.
namespace client {

enum class MatchStep : uint8_t {
    Idle,         // no match and no search
    Arriving,     // asking the server for a running battle to rejoin; Play stays enabled
    Asking,       // match requested, no answer yet
    Searching,    // matchmaking runs, started by the player or the team's host
    Found,        // a match was found
    Connecting,   // connecting to the match server
    Entering,     // in the room: the map loads, then the battle runs
    Reconnecting, // the connection was lost and is being restored
    Leaving       // the connection is being closed
};
ENUM_NAMES(MatchStep, Idle, Arriving, Asking, Searching, Found, Connecting, Entering, Reconnecting, Leaving)

namespace MatchFlow {

MatchStep Step();
// Changes the step, and raises "OnMatchStep".
void SetStep(MatchStep step);
inline bool IsFree() { return Step() <= MatchStep::Arriving; } // another match can be started
bool HasConnection();                                          // a match connection is being made, or exists
bool IsInRoom(); // in a battle room, from entering it until the lobby opens
void EnterRoom();

// When matchmaking began and when it found a match, in ms since 1970; 0: not yet.
int64_t SearchedSince();
int64_t FoundAt();
void SetSearchedSince(int64_t time); // 0: matchmaking has ended
void SetFoundAt(int64_t time);       // 0: no match

// Reads like a variable: an alias for a part of the state.
template <class T>
class ComputedValue {
  public:
    constexpr explicit ComputedValue(T (*compute)()) : m_compute(compute) {}
    operator T() const { return m_compute(); }

  private:
    T (*m_compute)();
};

} // namespace MatchFlow
} // namespace client
