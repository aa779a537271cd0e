#include "sim/commands/env_prop.h"

#include "sim/match/frame_extensions.h"
#include "sim/model/input_link.h"
#include "sim/model/log_utils.h"

namespace sim {

const CommandEnvProp* CommandEnvProp::Check(ThreadFrameView frame, EntityHandle entity) {
    if (!FrameExtensions::InGaming(frame)) return nullptr;
    ProfilerScope scope("CommandEnvProp.Check");
    const CommandEnvProp* command = GetOfPlayer(frame, entity);
    if (command && LogUtils::EnableInfo)
        LogUtils::Info(common::Format("[Entity_{0}][{1}][{2}] CommandEnvProp.Check: {3}", entity.Index, frame->Number(),
                                      frame->Get<InputLink>(entity).Player, command->Range));
    return command;
}

} // namespace sim
