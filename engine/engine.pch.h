#pragma once
// Precompiled header of engine/ and client/: widely used headers that rarely change.
#include <algorithm>
#include <cmath>
#include <functional>
#include <glm/ext/quaternion_float.hpp>
#include <glm/glm.hpp>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/enum_names.h"
#include "common/errors.h"
#include "common/event.h"
#include "common/format.h"
#include "common/json.h"
#include "common/record.h"
#include "common/routine.h"
#include "common/task.h"
