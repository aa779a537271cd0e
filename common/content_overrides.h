#pragma once
#include <memory>
#include <string>
#include <unordered_map>

// Downloaded replacements of content files, by path in the content folder ("UI/Kit.json"). ContentFile returns these
// first.
namespace common {

using ContentOverrides = std::unordered_map<std::string, std::string>;
void SetContentOverrides(std::shared_ptr<const ContentOverrides> files); // null: none
std::shared_ptr<const ContentOverrides> GetContentOverrides();           // null: none
int ContentOverridesVersion(); // changes with each SetContentOverrides, so that caches can be invalidated

} // namespace common
