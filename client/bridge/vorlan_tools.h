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
// The last tick that all agree on. Poses stand in it, so whatever is shown asks it, too, and nothing that is ahead of
// it: what hangs on a pose would come too early, or never.
sim::Frame* GetFrame(); // null: none
inline sim::Frame* GetFrameVerified() { return GetFrame(); }
sim::Frame& FrameOf(const lockstep::SimGame& game); // of the game that updates its views or raised an event
std::optional<std::vector<lockstep::EntityHandle>> GetAvatars(); // nothing without a frame

} // namespace client::VorlanTools
