#pragma once
#include <string_view>

#include "sim/model/core.h"

// Entities made from a template by key, at once or some ticks later.
namespace sim {

struct EndEntity;

namespace GenerateEntityUtils {

void GenerateEntity(Frame& frame, const EndEntity& end);
// Queued on the poison circle's entity; nothing happens before that exists. KeyNotFoundError for an unknown template
// key.
void DelayCreateEntity(Frame& frame, EntityHandle source, int32_t delay, FixedVector3 point, FixedVector2 direction,
                       int32_t flag, std::string_view templateKey, int32_t graphId);

} // namespace GenerateEntityUtils
} // namespace sim
