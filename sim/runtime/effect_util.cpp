#include "sim/runtime/effect_util.h"

#include "sim/model/effect.h"
#include "sim/model/frame.h"
#include "sim/runtime/entity_command_buffer_system.h"

namespace sim::EffectUtil {

namespace {

void Push(ThreadFrameView frame, EntityHandle entity, EffectEventType eventType, EffectInst effect, int32_t followType,
          EffectVisibleType visibleType, EntityHandle target) {
    const Pose3D& pose = frame->Get<Pose3D>(entity);
    if (effect.Position == FixedVector3()) effect.Position = pose.Position;
    EntityCommandBufferSystem::PushEvent<EventEffectEvent>(frame, entity, eventType, effect, followType, visibleType,
                                                           target);
}

} // namespace

void DispatchEvent(ThreadFrameView frame, EntityHandle entity, int32_t effectId, int32_t skinId,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, EffectVisibleType visibleType,
                   FixedVector3 direction, FixedVector3 coordinate, EntityHandle target) {
    if (effectId == 0) throw common::Error("Try to dispatch effect event with effectId 0");
    Push(frame, entity, eventType, {effectId, skinId, srcInstId, direction, coordinate}, followType, visibleType,
         target);
}

void DispatchEvent(ThreadFrameView frame, EntityHandle entity, std::span<const FixedNum> effects,
                   EffectEventType eventType, int32_t srcInstId, int32_t followType, FixedVector3 direction,
                   FixedVector3 coordinate, EntityHandle target) {
    for (FixedNum effect : effects)
        Push(frame, entity, eventType, {effect.ToInt(), 0, srcInstId, direction, coordinate}, followType,
             EffectVisibleType::All, target);
}

} // namespace sim::EffectUtil
