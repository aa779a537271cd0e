#pragma once
#include <map>
#include <string>
#include <string_view>

namespace engine {

// Evaluates a formula such as "w/2-0.1": numbers, variables, + - * / and brackets. Unknown variables are 0. Throws
// FormatError.
float Calculate(std::string_view formula, const std::map<std::string, float, std::less<>>& variables);

} // namespace engine
