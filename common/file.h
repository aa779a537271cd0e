#pragma once
#include <optional>
#include <string>
#include <string_view>

// Whole files as bytes. Where the game's content lies tells common/content.h; what must survive a crash is written by
// common/safe_file.h.
namespace common {

std::optional<std::string> TryReadFile(const std::string& file); // nothing: there is none, or it can't be read
std::string ReadFile(const std::string& file);                   // DataError: "FILE can't be read"
void WriteFile(const std::string& file, std::string_view bytes); // and its folder. DataError: "FILE can't be written"

} // namespace common
