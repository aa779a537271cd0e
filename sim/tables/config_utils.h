#pragma once
#include "sim/tables/table.h"

// Loads all tables once, in a fixed order. Implemented in sim/setup/config_utils_load.cpp, which includes every table.
namespace sim::ConfigUtils {

inline constexpr std::string_view VariableResPath = "Resources/DB/Combat/Variable/";

// Loads the tables that aren't loaded yet; repeated calls are cheap.
void InitConfig(FrameCore& f);
// Loads the scene's tables once per session: either all or, if one is invalid, none. Also selects them for the calling
// thread, as simulating a frame of the session does.
void InitSceneConfig(FrameCore& f);
std::string GetVariableResPath(std::string_view scene, std::string_view name);

// Unloads all tables except the scene tables of running sessions, so that tests can load others.
void Reset();

} // namespace sim::ConfigUtils
