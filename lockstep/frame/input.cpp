#include "lockstep/frame/input.h"

#include "lockstep/frame/sim_log.h"

namespace lockstep {

void TickInputs::Decode(const CommandFactories& factories) {
    Commands.assign(Players.size(), {});
    for (size_t i = 0; i < Players.size(); ++i) {
        if (!HasFlag(Players[i].Flags, TickInputFlags::Command) || Players[i].Data.empty()) continue;
        try {
            Commands[i] = factories.Decode(Players[i].Data);
        } catch (const std::exception& error) {
            SimLog::Warn("Commands of player {0} at tick {1} are dropped: {2}", int(i), Tick, error.what());
        }
    }
}

} // namespace lockstep
