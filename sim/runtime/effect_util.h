#pragma once
#include <span>

#include "sim/model/core.h"
#include "sim/model/event_values.h"

// Raises view events for effects, through the event buffer.
namespace sim::EffectUtil {

// followType 1: the effect follows the entity; -1: it stays in place. A zero coordinate means the entity's position.
// Throws for an effect id of 0.
void DispatchEvent(ThreadFrameView frame, EntityHandle entity, int32_t effectId, int32_t skinId,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, EffectVisibleType visibleType,
                   FixedVector3 direction, FixedVector3 coordinate, EntityHandle target);
// Raises an event for each effect id in the list, with the default skin and visible to all.
void DispatchEvent(ThreadFrameView frame, EntityHandle entity, std::span<const FixedNum> effects,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, FixedVector3 direction,
                   FixedVector3 coordinate, EntityHandle target);

} // namespace sim::EffectUtil
