#pragma once

// Between the parts of the graph runtime only.
namespace sim {
struct SdContext;
struct SdNode;

namespace sd {
// Runs an event node and the chain behind it. A chain that never ends is stopped and logged; other errors pass.
void RunEvent(SdNode& node, const SdContext& context);
} // namespace sd
} // namespace sim
