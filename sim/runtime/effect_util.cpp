#include "sim/runtime/effect_util.h"

#include "sim/model/effect.h"
#include "sim/model/frame.h"
#include "sim/runtime/entity_command_buffer_system.h"

namespace sim::EffectUtil {

void DispatchEvent(ThreadFrameView frame, EntityHandle entity, int32_t effectId, int32_t skinId,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, EffectVisibleType visibleType,
                   FixedVector3 direction, FixedVector3 coordinate, EntityHandle target) {
    if (effectId == 0) throw common::Error("Try to dispatch effect event with effectId 0");
    FixedVector3 position = frame->Get<Pose3D>(entity).Position;
    if (coordinate != FixedVector3()) position = coordinate;
    EntityCommandBufferSystem::PushEvent<EventEffectEvent>(frame, entity, eventType,
                                                           EffectInst{effectId, skinId, srcInstId, direction, position},
                                                           followType, visibleType, target);
}

void DispatchEvent(ThreadFrameView frame, EntityHandle entity, std::span<const FixedNum> effects,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, FixedVector3 direction,
                   FixedVector3 coordinate, EntityHandle target) {
    for (FixedNum effect : effects)
        EntityCommandBufferSystem::PushEvent<EventEffectEvent>(
            frame, entity, eventType, EffectInst{effect.ToInt(), 0, srcInstId, direction, coordinate}, followType,
            EffectVisibleType::All, target);
}

} // namespace sim::EffectUtil
