#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace server {

bool IsUtf8(std::string_view text);
// As somebody meant it: phones write spaces behind the words that they suggest, and some of them odd ones.
std::string Tidy(std::string_view name);
// A name that every list and text can carry: 1 to 16 characters without "*", "|", "<", control characters and those
// that turn the writing around them.
bool IsGoodName(std::string_view tidy);
inline constexpr const char *BadName = "A name has 1 to 16 characters, without * | and <.",
                            *TakenName = "This name is taken.";
// The same for two names that differ only in capitals, spaces around them or what can't be seen.
std::string LookOf(std::string_view name);
std::string GuestName(int32_t user); // of who has chosen none

} // namespace server
