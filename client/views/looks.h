#pragma once

// Which model stands for what.
namespace client {

// By what it does: heal, look for people, hold the poison back.
inline const char* MachineModel(int graph) { return graph == 421 ? "Bell post" : graph == 422 ? "Pump" : "Well"; }

} // namespace client
