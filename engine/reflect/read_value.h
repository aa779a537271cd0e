#pragma once
#include <span>
#include <vector>

#include "common/json.h"
#include "engine/reflect/kind.h"

// Values of any kind from JSON, as templates and data assets write them. A wrong one is a DataError with file, line and
// field.
namespace engine {

struct Link { // a reference or event, to be filled when all that it may name is there
    const common::JsonValue* Json;
    const Kind* Type;
    void* At;
};
void ReadValue(const common::JsonValue& json, const Kind& kind, void* at, std::vector<Link>& links);
void ReadFloats(const common::JsonValue& json, std::span<float> at);

} // namespace engine
