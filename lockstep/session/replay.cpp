#include "lockstep/session/replay.h"

#include "lockstep/session/protocol.h"
#include "lockstep/session/raised_events.h"

namespace lockstep {

uint64_t Replay(FrameCore& frame, std::span<const std::vector<std::byte>> history) {
    const int interval = frame.Context().Config().Session.ChecksumInterval;
    TickInputs inputs;
    uint64_t checksum = 0;
    for (const auto& bytes : history) {
        TicksMessage message = DecodeMessage<TicksMessage>(bytes);
        if (message.First != frame.Number() + 1 || message.Ticks.size() != 1)
            throw common::DataError("ticks that don't follow the frame");
        inputs.Tick = message.First;
        inputs.Players = std::move(message.Ticks[0]);
        inputs.Decode(frame.Context().Commands());
        frame.Simulate(inputs, false);
        // Also stores it in the frame, as peers do.
        if (interval > 0 && inputs.Tick % interval == 0) checksum = frame.CalculateChecksum();
        DropEvents(frame.Context().Events());
    }
    return checksum;
}

} // namespace lockstep
