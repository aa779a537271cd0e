#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/command.h"

// What one player's device sent for one tick, as the frame takes it.
namespace lockstep {

enum class TickInputFlags : uint8_t {
    None = 0,
    Repeatable = 1, // may stand in for a later tick whose input hasn't come
    Absent = 2,     // the player is not connected
    Command = 8,    // the data are commands; without it they are join data
};
constexpr TickInputFlags operator|(TickInputFlags a, TickInputFlags b) {
    return TickInputFlags(uint8_t(a) | uint8_t(b));
}
constexpr bool HasFlag(TickInputFlags flags, TickInputFlags flag) { return (uint8_t(flags) & uint8_t(flag)) != 0; }

struct PlayerTickInput {
    TickInputFlags Flags = TickInputFlags::Absent;
    std::vector<std::byte> Input; // the game's own record; empty: all zero
    std::vector<std::byte> Data;  // join data or commands

    bool operator==(const PlayerTickInput&) const = default;
};

struct TickInputs {
    int32_t Tick = 0;
    std::vector<PlayerTickInput> Players;
    // The commands of Data, decoded once by whoever fills it in; re-simulations read them again.
    std::vector<std::vector<std::shared_ptr<const CommandBase>>> Commands;

    // Fills Commands. What can't be read is dropped with a log line; the player's other data stay.
    void Decode(const CommandFactories& factories);
};

} // namespace lockstep
