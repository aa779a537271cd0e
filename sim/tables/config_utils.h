#pragma once
#include "sim/tables/table.h"

// Loads the tables, each once and in a fixed order. How is in sim/setup/config_utils_load.cpp, which knows them all.
namespace sim::ConfigUtils {

inline constexpr std::string_view VariableResPath = "Resources/DB/Combat/Variable/";

// Loads what isn't loaded yet; cheap to call again.
void InitConfig(FrameCore& f);
// The tables of the map's scene: loaded again whenever the scene is another one. All of them change or, when one is
// wrong, none.
void InitSceneConfig(FrameCore& f);
// A tick begins. The tables are the process's: a session on another map may have had its own in between.
void EnterScene(FrameCore& f);
std::string GetVariableResPath(std::string_view scene, std::string_view name);

// Forgets every table, so that a test can load others.
void Reset();

} // namespace sim::ConfigUtils
