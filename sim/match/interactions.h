#pragma once
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"

// Searches for characters near an interactable.
namespace sim {

inline const Pose3D* LivingPose(Frame& frame, EntityHandle entity) { // null: dead, or not a character
    const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death ? frame.TryGet<Pose3D>(entity) : nullptr;
}

// Calls f(entity, interaction) for living characters within the horizontal radius, by entity index, until f returns
// false.
template <class Fn>
void ForEachInRange(Frame& frame, FixedVector3 center, FixedNum radius, Fn&& f) {
    for (auto [entity, interaction] : frame.All<AvatarInteraction>()) {
        const Pose3D* pose = LivingPose(frame, entity);
        if (!pose || Distance(pose->Position.XZ(), center.XZ()) >= radius) continue;
        if (!f(entity, *interaction)) return;
    }
}

} // namespace sim
