#include "sim/actors/avatar_utils.h"
#include "sim/model/bullet.h"
#include "sim/model/frame.h"
#include "sim/model/missile.h"
#include "sim/model/tactical_prop.h"
#include "sim/model/turret.h"
#include "sim/runtime/simple_frame.h"

// Removes what avatars have created: thrown props, bullets, missiles and turrets.
namespace sim::AvatarUtils {
namespace {

template <class T>
void RemoveAllOf(Frame& frame, EntityHandle initiator) {
    for (auto [entity, item] : frame.All<T>()) {
        if (initiator && item->Initiator != initiator) continue;
        if (initiator) SimpleFrameUtils::ClearPoses(frame, entity);
        frame.Destroy(entity);
    }
}

} // namespace

void ResetAdditive(Frame& frame, EntityHandle entity) {
    RemoveAllOf<TacticalProp>(frame, entity);
    RemoveAllOf<Bullet>(frame, entity);
    RemoveAllOf<Missile>(frame, entity);
    RemoveAllOf<Turret>(frame, entity);
}

void ResetAllAdditive(Frame& frame) {
    RemoveAllOf<TacticalProp>(frame, {});
    RemoveAllOf<Missile>(frame, {});
    RemoveAllOf<Turret>(frame, {});
    RemoveAllOf<Bullet>(frame, {});
}

} // namespace sim::AvatarUtils
