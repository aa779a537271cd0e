#include "lockstep/frame/bit_packer.h"
#include "sim/model/record.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"

// Wire format of join data and configuration.
namespace sim {
namespace {

template <class T>
std::vector<std::byte> Write(T value) {
    BitPacker stream;
    value.Serialize(stream);
    return stream.Take();
}
template <class T>
T Read(std::span<const std::byte> data) {
    BitPacker stream(data);
    T value;
    value.Serialize(stream);
    return value;
}

} // namespace

void RuntimePlayer::SerializeUserData(BitPacker& stream) { stream.Serialize(UserId, MainUserId, TeamNum, MaxCount); }
std::vector<std::byte> RuntimePlayer::ToByteArray(const RuntimePlayer& player) { return Write(player); }
RuntimePlayer RuntimePlayer::FromByteArray(std::span<const std::byte> data) { return Read<RuntimePlayer>(data); }

void RuntimeConfig::Serialize(BitPacker& stream) { stream.Serialize(Seed, Map.Id, SimulationConfig.Id); }
std::vector<std::byte> RuntimeConfig::ToByteArray(const RuntimeConfig& config) { return Write(config); }
RuntimeConfig RuntimeConfig::FromByteArray(std::span<const std::byte> data) { return Read<RuntimeConfig>(data); }
std::string RuntimeConfig::Dump() const {
    return "\nSeed: " + std::to_string(Seed) + "\nMap.Guid: " + ToText(Map.Id) +
           "\nSimulationConfig.Guid: " + ToText(SimulationConfig.Id) + " ";
}

} // namespace sim
