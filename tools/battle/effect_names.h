#pragma once
#include <string>
#include <vector>

namespace tools {

// Which effects are named somewhere in these folders of the content and shown nowhere, each with file, line and field.
// The simulation only hands their numbers on, so it can't know.
std::vector<std::string> FindUnknownEffects(const std::vector<std::string>& folders);

} // namespace tools
