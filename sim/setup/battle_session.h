#pragma once
#include <string>

#include "lockstep/session/runner.h"

// Session parameters that all sessions of this game share, online and offline: systems, tables and frames.
namespace sim {

// Completes the parameters of a session. It uses the seed in their RuntimeConfig, and their MapName, which may
// have the suffix of a scene ("HarbourGame" uses the map Harbour).
void UseBattleRules(lockstep::SessionStartParameters& parameters);

// Selects the events of predicted frames that the view receives. Set by the client; null in programs without a view,
// such as servers.
inline uint64_t (*FeedbackKeyOfView)(const lockstep::SimEventBase&) = nullptr;
// Predicts the player's own actions from their input, for the view. Set by the client.
inline void (*PredictionHookOfView)(lockstep::FrameCore&, const lockstep::TickInputs&) = nullptr;

} // namespace sim
