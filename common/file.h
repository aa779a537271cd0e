#pragma once
#include <optional>
#include <string>
#include <string_view>

// Reads and writes whole files as bytes. For paths of content files see common/content.h, for files that must survive a
// crash common/safe_file.h.
namespace common {

std::optional<std::string> TryReadFile(const std::string& file); // nullopt: missing or unreadable
std::string ReadFile(const std::string& file);                   // DataError: "FILE can't be read"
// Creates its folder. DataError: "FILE can't be written".
void WriteFile(const std::string& file, std::string_view bytes);

} // namespace common
