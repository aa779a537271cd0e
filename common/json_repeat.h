#pragma once
#include "common/json.h"

namespace common {

// A list may say once what it holds many times: [{"Repeat": 3, "Each": "Row {n}"}] is ["Row 1", "Row 2", "Row 3"], and
// {"Repeat": [4, 9], "Each": {...}} counts from 4 to 9.
void WriteOutRepeats(JsonDocument& document);

} // namespace common
