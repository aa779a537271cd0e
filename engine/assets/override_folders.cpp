#include "engine/assets/override_folders.h"

#include <filesystem>

#include "common/content_overrides.h"
#include "engine/scene/template.h"

namespace engine {

namespace fs = std::filesystem;

static common::ContentOverrides& Files() {
    static common::ContentOverrides files;
    return files;
}
static void Publish() {
    // Published as a new map, since other threads may be reading the old one.
    common::SetContentOverrides(std::make_shared<const common::ContentOverrides>(Files()));
    ClearTemplates();
}

void AddOverrideFolder(const std::string& folder, const std::string& prefix) {
    for (const fs::directory_entry& each : fs::recursive_directory_iterator(folder))
        if (each.is_regular_file())
            Files()[prefix + fs::relative(each.path(), folder).generic_string()] = each.path().string();
    Publish();
}

void RemoveOverrideFolder(const std::string& folder) {
    std::erase_if(Files(), [&](const auto& file) { return file.second.starts_with(folder + "/"); });
    Publish();
}

} // namespace engine
