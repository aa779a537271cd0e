#pragma once
#include <string>

// Which files stand for those of the content folder, kept for common::ContentFile. For this folder only; main thread.
namespace engine {

void AddNewerFiles(const std::string& folder, const std::string& prefix = ""); // all below it, by their paths in it
void RemoveNewerFiles(const std::string& folder);

} // namespace engine
