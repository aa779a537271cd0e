#pragma once
#include <string>

#include "client/setup/config_manager.h"
#include "common/content.h"
#include "common/content_overrides.h"
#include "engine/scene/template.h"

namespace tests {

// Makes the client reload its tables, as after an update. For tests after one that used other tables.
inline void ClearTables() { client::ConfigManager::HotUpdateDoneClearConfig(); }

// Switches the client to another content folder.
inline void UseContent(const std::string& folder) {
    common::SetContentFolder(folder);
    common::SetContentOverrides(nullptr); // also clears other caches, such as that of animations
    engine::ClearTemplates();
    ClearTables();
}

} // namespace tests
