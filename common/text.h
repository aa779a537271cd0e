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

// The number that a text begins with, as "-1.5" or "2e3"; gives its length, or 0 if there is none. Its bits are the
// same on every platform, and too large a number is infinite. Phones' std::from_chars reads no fractions.
size_t ReadReal(std::string_view text, float* value);
size_t ReadReal(std::string_view text, double* value);

} // namespace common
