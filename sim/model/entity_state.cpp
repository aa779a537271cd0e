#include "sim/model/entity_state.h"

#include "common/errors.h"
#include "sim/model/frame.h"

namespace sim {

CombatState StateOf(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm ? fsm->State : CombatState::Idle;
}
bool IsIn(ThreadFrameView frame, EntityHandle entity, CombatState state) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm && fsm->State == state;
}
QRandom& RandomOf(ThreadFrameView frame, EntityHandle entity) {
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    if (!random) throw common::InvalidOperationError("entity doesn't exist, so it has no random generator");
    return *random;
}

} // namespace sim
