#pragma once
#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "lockstep/frame/handles.h"

namespace lockstep {
class BitPacker;
class SimMap;
class SimulationSettings;
} // namespace lockstep
namespace sim {

// Configuration that all peers of a session share.
class RuntimeConfig {
  public:
    int32_t Seed = 0;
    lockstep::AssetRef<lockstep::SimMap> Map;
    lockstep::AssetRef<lockstep::SimulationSettings> SimulationConfig; // null: default settings

    void Serialize(lockstep::BitPacker& stream); // 20 bytes
    static std::vector<std::byte> ToByteArray(const RuntimeConfig& config);
    static RuntimeConfig FromByteArray(std::span<const std::byte> data); // DataError for less than 20 bytes
    std::string Dump() const;
};

} // namespace sim
