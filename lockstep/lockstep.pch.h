#pragma once
// Precompiled header of lockstep/ and sim/: what nearly every file there includes and what hardly ever changes.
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
