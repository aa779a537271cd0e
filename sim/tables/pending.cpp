#include "common/errors.h"
#include "sim/model/frame.h"
#include "sim/tables/neighbours.h"

// Functions that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {
namespace {

[[noreturn]] void Pending(const char* name) {
    throw common::NotSupportedError(std::string(name) + " is not written yet");
}

} // namespace

#define WEAK __attribute__((weak))

// Of other rooms.
WEAK FixedVector3 AvatarEx::GetEntityRandomPos(ThreadFrameView, EntityHandle, EntityHandle, FixedNum, FixedNum, bool,
                                               bool) {
    Pending("AvatarEx::GetEntityRandomPos");
}
WEAK void AICoreSystem::EnableAIManage(Frame&, EntityHandle, const IAIData&) {}

namespace AIMainSystem {
WEAK void OnAbilityEndEvent(ThreadFrameView, EntityHandle, bool) {}
} // namespace AIMainSystem

} // namespace sim
