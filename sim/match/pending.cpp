#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex.h"
#include "sim/model/frame.h"
#include "sim/runtime/command_extensions.h"

// What bots ask and is not written yet, as if there were none: each gives way to the real one.
namespace sim {

#define WEAK __attribute__((weak))

WEAK const CommandBase* AvatarEx::GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId) {
    return CommandExtensions::GetLinkCommand(frame, entity, classId);
}
WEAK EntityHandle CommonEx::GetNearestTarget(ThreadFrameView, EntityHandle, EntityHandle, SearchType, FixedNum,
                                             StealthType, PeculiarType, int32_t, bool) {
    return {};
}

} // namespace sim
