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
sim::Frame* GetFrame();             // the predicted frame, else the verified one; null: none
sim::Frame* GetFrameVerified();     // null: none
std::optional<std::vector<lockstep::EntityHandle>> GetAvatars(); // nothing without a frame

} // namespace client::VorlanTools
