#pragma once
#include <cstdint>

#include "common/enum_names.h"

// How far the player is on his way from the lobby into an online battle, and back. Only this place knows it: the names
// under which screens and scripts ask for a part of it (MatchUtils::StartMatchTime, VorlanConstants::InGame, ...) are
// answered from here. For the main thread.
namespace client {

enum class MatchStep : uint8_t {
    Idle,       // nothing is under way
    Arriving,   // he is free to press Play; meanwhile the server is asked whether he still has a battle
    Asking,     // he wants to play, and the server hasn't answered yet
    Searching,  // a match is looked for: for him, or for his team by its host
    Found,      // there is one
    Connecting, // to its server
    Entering,   // its room is known: the map loads, and the battle runs
    ComingBack, // its connection is lost, and is made again
    Leaving     // the connection ends
};
ENUM_NAMES(MatchStep, Idle, Arriving, Asking, Searching, Found, Connecting, Entering, ComingBack, Leaving)

namespace MatchWay {

MatchStep Step();
// All are told by the event "OnMatchStep".
void Go(MatchStep step);
inline bool IsFree() { return Step() <= MatchStep::Arriving; } // to begin something else
bool IsTied();                                                 // to a match server: a connection was asked for
bool IsInRoom(); // a battle's, from the moment it is entered until the lobby opens
void EnterRoom();

// When the search began and when it found a match, in ms since 1970; 0: it hasn't.
int64_t SearchedSince();
int64_t FoundAt();
void SearchSince(int64_t time); // 0: nobody searches any more
void FindAt(int64_t time);      // 0: it isn't found yet

// An answer of this place under a name of its own, which reads like a value.
template <class T>
class Answer {
  public:
    constexpr explicit Answer(T (*ask)()) : m_ask(ask) {}
    operator T() const { return m_ask(); }

  private:
    T (*m_ask)();
};

} // namespace MatchWay
} // namespace client
