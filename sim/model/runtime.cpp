#include "lockstep/frame/bit_packer.h"
#include "lockstep/frame/serializer.h"
#include "sim/model/input.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"

// The forms in which input, join data and configuration travel between peers.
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

FixedVector2 Bounded(FixedVector2 direction) {
    constexpr int64_t Longest = int64_t(1024) << FixedNum::Bits;
    auto isLong = [](FixedNum part) { return part.Raw >= Longest || part.Raw <= -Longest; };
    while (isLong(direction.X) || isLong(direction.Y))
        direction = {FixedNum::FromRaw(direction.X.Raw / 2), FixedNum::FromRaw(direction.Y.Raw / 2)};
    return direction;
}

std::vector<std::byte> Input::ToByteArray() const {
    BitPacker stream;
    StateSerializer serializer(stream, nullptr);
    Input copy = *this;
    lockstep::Serialize(serializer, copy);
    return stream.Take();
}
Input Input::FromByteArray(std::span<const std::byte> data) {
    Input input;
    if (data.empty()) return input;
    BitPacker stream(data);
    StateSerializer serializer(stream, nullptr);
    lockstep::Serialize(serializer, input);
    return input;
}

void RuntimePlayer::SerializeUserData(BitPacker& stream) {
    stream.Serialize(UserId);
    stream.Serialize(MainUserId);
    stream.Serialize(TeamNum);
    stream.Serialize(MaxCount);
}
std::vector<std::byte> RuntimePlayer::ToByteArray(const RuntimePlayer& player) { return Write(player); }
RuntimePlayer RuntimePlayer::FromByteArray(std::span<const std::byte> data) { return Read<RuntimePlayer>(data); }

void RuntimeConfig::Serialize(BitPacker& stream) {
    stream.Serialize(Seed);
    stream.Serialize(Map.Id);
    stream.Serialize(SimulationConfig.Id);
}
std::vector<std::byte> RuntimeConfig::ToByteArray(const RuntimeConfig& config) { return Write(config); }
RuntimeConfig RuntimeConfig::FromByteArray(std::span<const std::byte> data) { return Read<RuntimeConfig>(data); }
std::string RuntimeConfig::Dump() const {
    return "\nSeed: " + std::to_string(Seed) + "\nMap.Guid: " + ToText(Map.Id) +
           "\nSimulationConfig.Guid: " + ToText(SimulationConfig.Id) + " ";
}

} // namespace sim
