#pragma once
#include <map>
#include <string>
#include <string_view>

namespace engine {

// "w/2-0.1": numbers, variables, + - * / and brackets. A variable that isn't there is 0. Throws FormatError.
float Calculate(std::string_view formula, const std::map<std::string, float, std::less<>>& variables);

} // namespace engine
