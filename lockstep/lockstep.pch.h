#pragma once
// Precompiled header of the simulation and the server: widely used headers that rarely change.
#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/errors.h"
#include "common/event.h"
#include "common/format.h"
#include "common/json.h"
#include "common/record.h"
