#pragma once
#include <cstdint>

namespace common {
class JsonValue;
}
namespace sim {

// A node's field that holds the number of a buff, an effect or the like may give its name instead. DataError for a
// field that means nothing with a name, and for a name that its table doesn't know.
int32_t ReadNamedId(const common::JsonValue& node, const common::JsonValue& field);

} // namespace sim
