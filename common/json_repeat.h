#pragma once
#include "common/json.h"

namespace common {

// Expands repeated list items:
//     [{"Repeat": 3, "Each": "Row {n}"}]        becomes ["Row 1", "Row 2", "Row 3"]
//     [{"Repeat": [4, 9], "Each": {...}}]       counts from 4 to 9
void ExpandRepeats(JsonDocument& document);

} // namespace common
