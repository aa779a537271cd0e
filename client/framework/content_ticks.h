#pragma once

namespace client {

// The tick rate that some client content assumes: its times and speeds are converted between ticks and seconds by this
// rate, not by the simulation's.
constexpr int ContentTicks = 30; // per second

} // namespace client
