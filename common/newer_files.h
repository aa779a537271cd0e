#pragma once
#include <memory>
#include <string>
#include <unordered_map>

// Downloaded replacements of content files, by path in the content folder ("UI/Kit.json"). ContentFile returns these
// first.
namespace common {

using NewerFiles = std::unordered_map<std::string, std::string>;
void SetNewerFiles(std::shared_ptr<const NewerFiles> files); // null: none
std::shared_ptr<const NewerFiles> GetNewerFiles();           // null: none
int NewerFilesState(); // changes with each SetNewerFiles, so that caches can be invalidated

} // namespace common
