#pragma once

namespace client {

// The tick rate for which some client content is written: it converts ticks to seconds by this, not by the simulation's
// rate.
constexpr int ContentTicks = 30; // per second

} // namespace client
