#pragma once
#include <string>

#include "client/setup/config_manager.h"
#include "common/content.h"
#include "common/newer_files.h"
#include "engine/scene/template.h"

namespace tests {

// The client's tables are read again, as after an update: a test had others.
inline void ForgetTables() { client::ConfigManager::HotUpdateDoneClearConfig(); }

// Another content for the client, with its own tables and templates.
inline void UseContent(const std::string& folder) {
    common::SetContentFolder(folder);
    common::SetNewerFiles(nullptr); // also renews what is kept apart from templates, as animations
    engine::ForgetTemplates();
    ForgetTables();
}

} // namespace tests
