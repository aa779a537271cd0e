#pragma once
#include "sim/tables/table.h"

// Loads the tables, each once and in a fixed order. How is in sim/setup/config_utils_load.cpp, which knows them all.
namespace sim::ConfigUtils {

inline constexpr std::string_view VariableResPath = "Resources/DB/Combat/Variable/";

// Loads what isn't loaded yet; cheap to call again.
void InitConfig(FrameCore& f);
// The tables of the map's scene, once for each session: all of them or, when one is wrong, none. The calling thread
// reads them from now on, as whoever simulates one of the session's frames does.
void InitSceneConfig(FrameCore& f);
std::string GetVariableResPath(std::string_view scene, std::string_view name);

// Forgets every table but those that sessions have of their scene, so that a test can load others.
void Reset();

} // namespace sim::ConfigUtils
