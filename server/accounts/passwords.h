#pragma once
#include <string>

namespace server {

// 6 to 64 characters, and not a common password.
bool IsValidPassword(const std::string& password);
inline constexpr const char *BadPassword = "A password has 6 to 64 characters, and isn't a usual one like 123456.",
                            *TooManyWrong = "Too many wrong passwords. Please wait a minute.";
// PBKDF2, slow on purpose. Only a few run at the same time; other callers block.
std::string HashPassword(const std::string& password, const std::string& salt);

} // namespace server
