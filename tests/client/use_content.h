#pragma once
#include <string>

#include "client/tables/table_file.h"
#include "common/content.h"
#include "engine/scene/template.h"

namespace tests {

// Another content for the client: its tables and templates are read again.
inline void UseContent(const std::string& folder) {
    common::SetContentFolder(folder);
    engine::ForgetTemplates();
    client::ForgetTables();
}

} // namespace tests
