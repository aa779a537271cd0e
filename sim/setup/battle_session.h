#pragma once
#include <string>

#include "lockstep/session/runner.h"

// What every session of this game starts with, online and offline: its systems, tables and frames.
namespace sim {

// Completes the parameters of a session. Seed and map are those of the RuntimeConfig that they hold, the map's name
// without what marks its scene ("HarbourGame" is played on Harbour).
void UseBattleRules(lockstep::SessionStartParameters& parameters);

// What the view hears of guesses. Whoever has no view, as a server, leaves it empty.
inline uint64_t (*FirstAnswerOfView)(const lockstep::SimEventBase&) = nullptr;
// What it tells them of the player's trigger.
inline void (*ForesightOfView)(lockstep::FrameCore&, const lockstep::TickInputs&) = nullptr;

} // namespace sim
