#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace server {

bool IsUtf8(std::string_view text);
// Replaces the control characters in a line of the log or in JSON by JsonWriter, as they would act on the terminal of
// an operator who reads it. Line ends and tabs in JSON stay.
std::string WithoutControls(std::string text);
// Removes zero-width characters and surrounding white space, and joins inner white space into single spaces. Phone
// keyboards append spaces to suggested words.
std::string NormalizeName(std::string_view name);
// 1 to 16 characters, not all invisible, without "*", "|", "<", control characters and those that change the writing
// direction.
bool IsValidName(std::string_view normalized);
inline constexpr const char *BadName = "A name has 1 to 16 characters, without * | and <.",
                            *TakenName = "This name is taken.";
// Key for comparing names: equal for names that differ only in case, surrounding spaces or invisible characters.
std::string FoldedName(std::string_view name);
std::string GuestName(int32_t user); // the default name of a new account

} // namespace server
