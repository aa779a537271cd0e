#include "sim/commands/msg.h"

#include "sim/model/avatar.h"
#include "sim/model/effect.h"
#include "sim/model/frame_events.h"
#include "sim/model/squad_flag.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/effect_util.h"

namespace sim {

void CommandMsg::Check(Frame& frame, EntityHandle entity) {
    // In ticks. The client enforces a longer pause: this one tolerates messages that the network delivers closer
    // together.
    constexpr int32_t Pause = 15;
    const CommandMsg* command = Get(frame, entity);
    SquadFlag* squad = frame.TryGet<SquadFlag>(entity);
    if (!command || (squad && squad->MsgNumber > 0 && frame.Number() - squad->MsgNumber < Pause)) return;
    if (squad) squad->MsgNumber = frame.Number();
    if (command->Type != 1) {
        frame.Events.OnMsg(entity, command->Type, command->Value, command->Msg);
        return;
    }
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (command->Value == 0 || !avatar || !frame.Has<EffectContainer>(entity) || !frame.Has<Pose3D>(entity)) return;
    EffectUtil::DispatchEvent(frame, entity, command->Value, avatar->SkinId, EffectEventType::Auto,
                              CommonUtils::EffectInstId(frame, entity), 0, EffectVisibleType::All, {}, {}, {});
}

} // namespace sim
