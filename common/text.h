#pragma once
#include <string>
#include <string_view>
#include <vector>

// What everybody does with texts.
namespace common {

std::string_view Trim(std::string_view text); // without the white space at its ends
bool IsBlank(std::string_view text);
std::vector<std::string> Split(std::string_view text, char separator); // empty pieces stay: "" is one
bool IsSameText(std::string_view a, std::string_view b);               // but for the letter case of a to z

} // namespace common
