#pragma once
#include <string_view>

#include "sim/model/core.h"

// Creates entities from a template key, immediately or after a delay.
namespace sim {

struct EndEntity;

namespace GenerateEntityUtils {

void GenerateEntity(Frame& frame, const EndEntity& end);
// Creates the entity after `delay` ticks. The queue is a component of the poison circle's entity: does nothing if that
// doesn't exist yet. Throws KeyNotFoundError for an unknown template key.
void DelayCreateEntity(Frame& frame, EntityHandle source, int32_t delay, FixedVector3 point, FixedVector2 direction,
                       int32_t flag, std::string_view templateKey, int32_t graphId);

} // namespace GenerateEntityUtils
} // namespace sim
