#pragma once
#include <string>

#include "common/content.h"
#include "common/errors.h"
#include "common/json_record.h"

namespace client {

// A client table as its file has it: content/Packages/Configs/NAME.json. DataError when it can't be read.
template <class T>
T ReadTable(const std::string& name) {
    common::JsonDocument document = common::JsonDocument::Load(common::ContentFile("Packages/Configs/" + name));
    T table;
    common::ReadJson(document.Root(), table);
    return table;
}

} // namespace client
