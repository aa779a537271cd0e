#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace lockstep {
class FrameCore;
}

// Checks references between tables when they are loaded. Otherwise a missing id would only be found during a battle.
// Errors are a DataError that names the field. References whose lookup handles a missing id aren't checked.
namespace sim::TableReferences {

std::string Missing(std::string_view what, const std::string& id); // "there is no prop 77"

void CheckInvariant(lockstep::FrameCore& f);
void CheckGraphs(lockstep::FrameCore& f); // checks the nodes of all graphs; part of CheckInvariant
// Checks patrol paths, which each scene defines, in the scene's graphs and in graphs that those start.
void CheckPatrolPaths(std::vector<int32_t> graphs);
void CheckScene(lockstep::FrameCore& f);

} // namespace sim::TableReferences
