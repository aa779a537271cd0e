#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/command.h"

// The players' inputs of one tick.
namespace lockstep {

enum class TickInputFlags : uint8_t {
    None = 0,
    Repeatable = 1, // may replace the missing input of a later tick
    Absent = 2,     // the player is not connected
    Command = 8,    // Data contains commands; without this flag, join data
};
constexpr TickInputFlags operator|(TickInputFlags a, TickInputFlags b) {
    return TickInputFlags(uint8_t(a) | uint8_t(b));
}
constexpr bool HasFlag(TickInputFlags flags, TickInputFlags flag) { return (uint8_t(flags) & uint8_t(flag)) != 0; }

struct PlayerTickInput {
    TickInputFlags Flags = TickInputFlags::Absent;
    std::vector<std::byte> Input; // the game's serialized input record; empty: all zero
    std::vector<std::byte> Data;  // join data or commands

    bool operator==(const PlayerTickInput&) const = default;
};

struct TickInputs {
    int32_t Tick = 0;
    std::vector<PlayerTickInput> Players;
    // The commands in each player's Data, decoded once; rollbacks use them again.
    std::vector<std::vector<std::shared_ptr<const CommandBase>>> Commands;

    // Fills Commands. If any command of a player is invalid, all that the player sent in this tick are dropped, with a
    // warning.
    void Decode(const CommandFactories& factories);
};

} // namespace lockstep
