#pragma once
#include <string>

// Maps content files to their updated versions, for common::ContentFile. Private to this folder; main thread only.
namespace engine {

// All files below it, by their relative paths.
void AddNewerFiles(const std::string& folder, const std::string& prefix = "");
void RemoveNewerFiles(const std::string& folder);

} // namespace engine
