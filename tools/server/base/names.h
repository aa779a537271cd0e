#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace tools {

bool IsUtf8(std::string_view text);
// A name that every list and text can carry: 1 to 16 characters without "*", "|", "<", control characters and those
// that turn the writing around them.
bool IsGoodName(std::string_view name);
inline constexpr const char *BadName = "A name has 1 to 16 characters, without * | and <.",
                            *TakenName = "This name is taken.";
// The same for two names that a reader takes for the same: by letters that can't be seen, or of another script.
std::string LookOf(std::string_view name);
// Of who has chosen none. Nobody else may take it, or one that a later guest would get.
std::string GuestName(int32_t user);
bool LooksLikeGuest(std::string_view look);

} // namespace tools
