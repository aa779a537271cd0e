#pragma once
#include <string>

// Maps content files to their updated versions, for common::ContentFile. Private to this folder; main thread only.
namespace engine {

// Maps all files below the folder by their relative paths; the prefix is put before them.
void AddOverrideFolder(const std::string& folder, const std::string& prefix = "");
void RemoveOverrideFolder(const std::string& folder);

} // namespace engine
