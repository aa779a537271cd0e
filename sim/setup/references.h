#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace lockstep {
class FrameCore;
}

// What one table names in another. A name that leads nowhere would only be noticed in the midst of a battle, so loading
// checks them all. DataError names the place. Not checked: names that may well lead nowhere, where the look-up has an
// answer for that.
namespace sim::TableReferences {

std::string Missing(std::string_view what, const std::string& id); // "there is no prop 77"

void CheckInvariant(lockstep::FrameCore& f);
void CheckGraphs(lockstep::FrameCore& f);    // their nodes; a part of CheckInvariant
void CheckWays(std::vector<int32_t> graphs); // those that the scene runs, and what they add: ways are the scene's own
void CheckScene(lockstep::FrameCore& f);

} // namespace sim::TableReferences
