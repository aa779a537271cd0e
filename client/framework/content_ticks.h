#pragma once

namespace client {

// Where the display turns ticks into seconds by this and not by the simulation's rate, its content is written for it.
constexpr int ContentTicks = 30; // a second

} // namespace client
