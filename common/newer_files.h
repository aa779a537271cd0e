#pragma once
#include <memory>
#include <string>
#include <unordered_map>

// Content files that were downloaded since, by their path in the content folder ("UI/Kit.json"): ContentFile gives
// these instead.
namespace common {

using NewerFiles = std::unordered_map<std::string, std::string>;
void SetNewerFiles(std::shared_ptr<const NewerFiles> files); // null: none
bool HasNewerFiles();
int NewerFilesState(); // another number after each call: what was read before may be out of date

} // namespace common
