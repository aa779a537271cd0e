#pragma once
#include <string>
#include <vector>

namespace tools {

// Finds effect ids in these content folders that EffectAssetConfig doesn't define, each with file, line and field. The
// simulation can't validate them: it only passes them to the client.
std::vector<std::string> FindUnknownEffects(const std::vector<std::string>& folders);

} // namespace tools
