#include "sim/combat/combat_fsm_utils.h"

#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prototype_config.h"

namespace sim::CombatFsmUtils {

using EntityCommandBufferSystem::PushEvent;

bool ChangeInBattle(Frame& frame, EntityHandle entity, bool inBattle) {
    CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!fsm) return false;
    if (bool(fsm->InBattle) == inBattle) return inBattle;
    fsm->InBattle = inBattle;
    fsm->LastBattleTick = frame.Number();
    if (inBattle)
        SdInBattleEvent::ExecuteEvent(frame, entity);
    else
        SdOutBattleEvent::ExecuteEvent(frame, entity);
    PushEvent<EventOnBattleChange>(frame, entity);
    return fsm->InBattle;
}

namespace {

// Extends the time in battle to the avatar's BattleTick. Returns false if it lasts that long already.
bool RaiseBattleTick(Frame& frame, EntityHandle entity) {
    CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!fsm || !avatar || fsm->BattleTick >= avatar->BattleTick) return false;
    fsm->BattleTick = avatar->BattleTick;
    ChangeInBattle(frame, entity, true);
    return true;
}

} // namespace

void CheckInBattle(Frame& frame, EntityHandle source, EntityHandle target, bool sb, bool tb) {
    const Pose3D *a = frame.TryGet<Pose3D>(source), *b = frame.TryGet<Pose3D>(target);
    if (!a || !b || Distance(a->Position.XZ(), b->Position.XZ()) > PrototypeConfig::BattleDistance1) return;
    if (sb) RaiseBattleTick(frame, source);
    if (tb && RaiseBattleTick(frame, target)) PushEvent<EventShowBattle>(frame, target);
}

void ChangeBattleTick(Frame& frame, EntityHandle entity, int32_t tick) {
    CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!fsm) return;
    fsm->BattleTick = tick < 1 ? frame.Get<Avatar>(entity).BattleTick : tick;
    ChangeInBattle(frame, entity, true);
}

bool IsDeath(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm && fsm->IsDeath;
}

} // namespace sim::CombatFsmUtils
