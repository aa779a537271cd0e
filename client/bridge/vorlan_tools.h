#pragma once
#include <optional>
#include <vector>

#include "lockstep/frame/handles.h"

namespace lockstep {
class SimGame;
}
namespace sim {
class Frame;
}
// The running battle, for whatever shows it.
namespace client::VorlanTools {

lockstep::SimGame* GetVorlanGame(); // null: none runs
// The last tick that all agree on. Poses stand in it, so whoever shows the battle asks it, and nothing that is ahead of
// it: what hangs on a pose would come too early, or never. Null: none.
sim::Frame* GetFrameVerified();
// Some ticks ahead where a network lies between, else the same. It knows what the player has just asked for, and
// guesses everything else, so only the faces of his own buttons ask it.
sim::Frame* GetFrame();
sim::Frame& FrameOf(const lockstep::SimGame& game); // of the game that updates its views or raised an event
std::optional<std::vector<lockstep::EntityHandle>> GetAvatars(); // nothing without a frame

} // namespace client::VorlanTools
