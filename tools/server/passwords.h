#pragma once
#include <string_view>

namespace tools {

// Among the first that somebody tries who wants into others' accounts: the most usual ones, letters or digits in a row,
// something short over and over, the own name. Letter case doesn't matter.
bool IsEasyToGuess(std::string_view password, std::string_view name);

} // namespace tools
