#pragma once
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"

namespace lockstep {

// Simulates confirmed ticks, each a message as the relay keeps it, on a frame that has started: what every peer's
// verified frame went through. Events go back unseen. Returns the checksum of the last tick that has one. DataError:
// the messages don't follow the frame's tick.
uint64_t Replay(FrameCore& frame, std::span<const std::vector<std::byte>> history);

} // namespace lockstep
