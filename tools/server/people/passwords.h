#pragma once
#include <string_view>

namespace tools {

// Among the first that somebody tries who wants into others' accounts. A single word needs ten signs; "123" behind it
// counts as one, and the own name, a usual word or something over and over not at all. Another word always helps.
bool IsEasyToGuess(std::string_view password, std::string_view name);

} // namespace tools
