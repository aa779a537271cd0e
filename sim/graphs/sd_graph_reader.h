#pragma once
#include <memory>

#include "sim/graphs/sd_graph.h"

namespace sim {

// Reads a graph's file. The format is described in sd_graph.h.
std::unique_ptr<SdNodes> ReadSdGraph(const common::JsonValue& json, int32_t* id);

} // namespace sim
