#pragma once
#include <string>

namespace server {

// 6 to 64 characters, and none of those that others try first.
bool IsGoodPassword(const std::string& password);
inline constexpr const char *BadPassword = "A password has 6 to 64 characters, and isn't a usual one like 123456.",
                            *TooManyWrong = "Too many wrong passwords. Please wait a minute.";
// It takes long on purpose, so only a few are hashed at a time; the others wait.
std::string HashPassword(const std::string& password, const std::string& salt);

} // namespace server
