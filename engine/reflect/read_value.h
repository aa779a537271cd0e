#pragma once
#include <span>
#include <vector>

#include "common/json.h"
#include "engine/reflect/kind.h"

// Reads values of any kind from JSON, for templates and data assets. Errors are DataErrors with file, line and field.
namespace engine {

struct Link { // a reference or event whose target is looked up once the whole template is read
    const common::JsonValue* Json;
    const Kind* Type;
    void* At;
};
void ReadValue(const common::JsonValue& json, const Kind& kind, void* at, std::vector<Link>& links);
void ReadFloats(const common::JsonValue& json, std::span<float> at);

} // namespace engine
