#include "common/errors.h"
#include "lockstep/math/fixed_math.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"
#include "sim/model/movable.h"
#include "sim/model/obstacle.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/model/squad_flag.h"
#include "sim/runtime/param_utils.h"
#include "sim/tables/neighbours.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/weapon_shots.h"

// Functions that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {
namespace {

[[noreturn]] void Pending(const char* name) {
    throw common::NotSupportedError(std::string(name) + " is not written yet");
}

} // namespace

#define WEAK __attribute__((weak))

// Of other rooms.
WEAK PoisonCircle* PoisonCircleEx::GetPoisonCircle(ThreadFrameView f) {
    return f->TryGet<PoisonCircle>(f->Global()->PoisonCircleEntity);
}
WEAK const PoisonCircleData* PoisonCircleEx::GetPoisonCircleData(ThreadFrameView f) {
    const PoisonCircle* circle = GetPoisonCircle(f);
    return circle ? PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex) : nullptr;
}
WEAK FixedVector3 AvatarEx::GetEntityRandomPos(ThreadFrameView, EntityHandle, EntityHandle, FixedNum, FixedNum, bool,
                                               bool) {
    Pending("AvatarEx::GetEntityRandomPos");
}
WEAK void AICoreSystem::EnableAIManage(Frame&, EntityHandle, const IAIData&) {}

WEAK void Frame::GameInit() {}
namespace AIMainSystem {
WEAK void OnAbilityEndEvent(ThreadFrameView, EntityHandle, bool) {}
} // namespace AIMainSystem

} // namespace sim
