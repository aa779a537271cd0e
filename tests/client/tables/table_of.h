#pragma once
#include "common/json.h"
#include "engine/reflect/read_value.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"

namespace tests {

// Reads a table from JSON text, in the format of its file.
template <class T>
T TableOf(std::string json) {
    common::JsonDocument document = common::JsonDocument::Parse(std::move(json), "table");
    T table;
    std::vector<engine::Link> links;
    engine::ReadValue(document.Root(), engine::KindOf<T>, &table, links);
    return table;
}

} // namespace tests
