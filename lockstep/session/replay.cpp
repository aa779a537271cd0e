#include "lockstep/session/replay.h"

#include "lockstep/session/protocol.h"
#include "lockstep/session/raised_events.h"

namespace lockstep {

uint64_t Replay(FrameCore& frame, std::span<const std::byte> tick) {
    TicksMessage message = DecodeMessage<TicksMessage>(tick);
    if (message.First != frame.Number() + 1 || message.Ticks.size() != 1)
        throw common::DataError("a tick that doesn't follow the frame");
    TickInputs inputs;
    inputs.Tick = message.First;
    inputs.Players = std::move(message.Ticks[0]);
    inputs.Decode(frame.Context().Commands());
    frame.Simulate(inputs, false);
    const int interval = frame.Context().Config().Session.ChecksumInterval;
    // Also stores it in the frame, as peers do.
    const uint64_t checksum = interval > 0 && inputs.Tick % interval == 0 ? frame.CalculateChecksum() : 0;
    DropEvents(frame.Context().Events());
    return checksum;
}

} // namespace lockstep
