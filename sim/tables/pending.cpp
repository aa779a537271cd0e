#include "sim/bots/ai_data.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/frame.h"

// What the tables and their neighbours call and is not written yet: each gives way to the real one, wherever it stands.
namespace sim {

#define WEAK __attribute__((weak))

namespace AICoreSystem {
WEAK void EnableAIManage(Frame&, EntityHandle, const IAIData&) {}
} // namespace AICoreSystem
namespace AIMainSystem {
WEAK void OnAbilityEndEvent(ThreadFrameView, EntityHandle, bool) {}
} // namespace AIMainSystem
namespace EnvQuerySystem {
WEAK void UpdateEnvProp(ThreadFrameView, EntityHandle) {}
} // namespace EnvQuerySystem

WEAK FixedVector3 AvatarEx::GetEntityRandomPos(ThreadFrameView f, EntityHandle, EntityHandle target, FixedNum, FixedNum,
                                               bool, bool) {
    const Pose3D* pose = f->TryGet<Pose3D>(target);
    return pose ? pose->Position : FixedVector3();
}

} // namespace sim
