#pragma once
#include "tests/server/raw_client.h"

namespace tests {

using Stranger = RawClient; // the old name, which flood_test.cpp still uses

} // namespace tests
