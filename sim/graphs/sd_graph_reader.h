#pragma once
#include <memory>

#include "sim/graphs/sd_graph.h"

namespace sim {

// Reads a graph's file; see sd_graph.h for what it looks like.
std::unique_ptr<SdNodes> ReadSdGraph(const common::JsonValue& json, int32_t* id);

} // namespace sim
