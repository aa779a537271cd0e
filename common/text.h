#pragma once
#include <string>
#include <string_view>
#include <vector>

// String helpers.
namespace common {

std::string_view Trim(std::string_view text); // removes white space at both ends
bool IsBlank(std::string_view text);
std::vector<std::string> Split(std::string_view text, char separator); // keeps empty parts: "" is one
bool EqualsIgnoringCase(std::string_view a, std::string_view b);       // only of ASCII letters

// Parses the number at the start of a text, such as "-1.5" or "2e3", and returns its length, or 0 if there is none. The
// result is the same on every platform; numbers out of range become infinite. (Some phones' std::from_chars can't parse
// fractions.)
size_t ReadReal(std::string_view text, float* value);
size_t ReadReal(std::string_view text, double* value);

} // namespace common
