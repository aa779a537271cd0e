#pragma once
#include <cstdint>

namespace common {
class JsonValue;
}
namespace sim {

// Resolves a name that a node's field gives instead of the id of a buff, effect or the like. Throws DataError if the
// field holds no such id, or its table has no such name.
int32_t ReadNamedId(const common::JsonValue& node, const common::JsonValue& field);

} // namespace sim
