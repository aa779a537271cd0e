#pragma once
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"

namespace lockstep {

// Simulates confirmed ticks, one message each as in the relay's history, on a started frame. The result equals every
// peer's verified frame. Events are discarded. Returns the checksum of the last checksum tick. DataError: the messages
// don't continue the frame's tick.
uint64_t Replay(FrameCore& frame, std::span<const std::vector<std::byte>> history);

} // namespace lockstep
