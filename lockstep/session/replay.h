#pragma once
#include <span>

#include "lockstep/frame/frame.h"

namespace lockstep {

// Simulates a confirmed tick, as a message of its own like SessionRelay::TickAt, on a started frame. The result equals
// every peer's verified frame. Events are discarded. Returns the checksum of a checksum tick, else 0. DataError: the
// tick doesn't follow the frame's.
uint64_t Replay(FrameCore& frame, std::span<const std::byte> tick);

} // namespace lockstep
