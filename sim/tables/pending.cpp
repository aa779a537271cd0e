#include "sim/model/frame.h"
#include "sim/tables/neighbours.h"

// Functions that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {
#define WEAK __attribute__((weak))

// Of other rooms.
WEAK FixedVector3 AvatarEx::GetEntityRandomPos(ThreadFrameView f, EntityHandle, EntityHandle target, FixedNum, FixedNum,
                                               bool, bool) {
    const Pose3D* pose = f->TryGet<Pose3D>(target);
    return pose ? pose->Position : FixedVector3();
}
WEAK void AICoreSystem::EnableAIManage(Frame&, EntityHandle, const IAIData&) {}

namespace AIMainSystem {
WEAK void OnAbilityEndEvent(ThreadFrameView, EntityHandle, bool) {}
} // namespace AIMainSystem

} // namespace sim
