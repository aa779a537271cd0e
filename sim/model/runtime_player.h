#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace lockstep {
class BitPacker;
}
namespace sim {

// Join data of a player.
class RuntimePlayer {
  public:
    int32_t UserId = 0;
    int32_t MainUserId = 0; // user id of the match's main user
    int32_t TeamNum = 1;    // players per team
    int32_t MaxCount = 21;  // number of players in the match

    // Writes 16 bytes. The session appends the sender's actor number.
    void SerializeUserData(lockstep::BitPacker& stream);
    void Serialize(lockstep::BitPacker& stream) { SerializeUserData(stream); }
    static std::vector<std::byte> ToByteArray(const RuntimePlayer& player);
    static RuntimePlayer FromByteArray(std::span<const std::byte> data); // DataError for less than 16 bytes
    std::string Dump() const { return {}; }
};

} // namespace sim
