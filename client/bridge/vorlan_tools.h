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
// Access to the running battle, for everything that shows it.
namespace client::VorlanTools {

lockstep::SimGame* GetVorlanGame(); // null: none runs
// The verified frame: the last tick that all peers agree on. Views use this one, since poses are recorded for its
// ticks; what depends on a pose would show too early, or never, with a predicted frame. Null: none.
sim::Frame* GetFrameVerified();
// The predicted frame, some ticks ahead in online battles; offline, the verified one. It contains the player's latest
// actions; everything else in it may turn out wrong. So only feedback on the player's own actions uses it.
sim::Frame* GetFrame();
sim::Frame& FrameOf(const lockstep::SimGame& game);              // its verified frame
std::optional<std::vector<lockstep::EntityHandle>> GetAvatars(); // nullopt: there is no frame

} // namespace client::VorlanTools
