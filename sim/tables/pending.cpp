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
WEAK const WeaponInst& WeaponUtils::Weapon(ThreadFrameView f, EntityHandle entity, int32_t index) {
    static const WeaponInst none;
    const WeaponContainer* weapons = f->TryGet<WeaponContainer>(entity);
    if (!weapons) return none;
    if (index == -1) index = weapons->CurIndex;
    return index == 0 ? weapons->Default : index == 1 ? weapons->First : index == 2 ? weapons->Second : none;
}
WEAK FixedVector2 CombatUtils::GetDirection(FixedNum angle, FixedVector2 d) {
    FixedNum radians = angle * FixedMath::DegToRad(), sin = FixedMath::Sin(radians), cos = FixedMath::Cos(radians);
    return {d.X * cos + d.Y * sin, d.Y * cos - d.X * sin};
}
WEAK int32_t CombatUtils::GetFrameValBySecond(FixedNum seconds) {
    return (seconds * PrototypeConfig::UpdateFPS()).ToInt();
}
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
WEAK bool KnapsackUtils::AddProp(Frame&, EntityHandle, int32_t, int32_t, int32_t, bool) {
    Pending("KnapsackUtils::AddProp");
}
WEAK void AICoreSystem::EnableAIManage(Frame&, EntityHandle, const NpcData&) {
    Pending("AICoreSystem::EnableAIManage");
}

WEAK void Frame::GameInit() {}
namespace AIMainSystem {
WEAK void OnAbilityEndEvent(ThreadFrameView, EntityHandle, bool) {}
} // namespace AIMainSystem

} // namespace sim
