#include "sim/actors/forbidden_system.h"

#include "sim/model/forbidden.h"
#include "sim/model/frame.h"

namespace sim::ForbiddenSystem {
namespace {

// Counters by ForbiddenType, beginning with Move.
constexpr int32_t Forbidden::* Counters[] = {
    &Forbidden::Move,           &Forbidden::Rotate,          &Forbidden::Aim,          &Forbidden::Attack,
    &Forbidden::ReloadBullet,   &Forbidden::SwitchWeapon,    &Forbidden::ActiveSkills, &Forbidden::PassiveSkills,
    &Forbidden::ReplenishBlood, &Forbidden::UseTacticalProp, &Forbidden::Pick,
};

template <class Change>
bool ChangeCounters(ThreadFrameView frame, EntityHandle entity, ForbiddenType type, Change change) {
    if (uint32_t(type) > std::size(Counters)) throw common::ArgumentOutOfRangeError("type");
    Forbidden* forbidden = frame->TryGet<Forbidden>(entity);
    if (!forbidden) return false;
    if (type != ForbiddenType::All) {
        change(forbidden->*Counters[int(type) - 1]);
        return true;
    }
    for (auto counter : Counters) change(forbidden->*counter);
    return true;
}

template <class Change>
bool ChangeBuffs(ThreadFrameView frame, EntityHandle entity, int32_t buffId, Change change) {
    Forbidden* forbidden = frame->TryGet<Forbidden>(entity);
    if (!forbidden) return false;
    auto buffs = frame->Resolve(forbidden->BuffDict);
    if (buffId != 0) {
        if (int32_t* count = buffs.TryGet(buffId)) change(*count);
        return true;
    }
    for (auto [id, count] : buffs) change(count);
    return true;
}

void Lift(int32_t& count) { count = std::max(0, count - 1); }
void Clear(int32_t& count) { count = 0; }

} // namespace

bool AddForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    return ChangeCounters(frame, entity, type, [](int32_t& count) { ++count; });
}
bool RemoveForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    return ChangeCounters(frame, entity, type, Lift);
}
void ResetForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    ChangeCounters(frame, entity, type, Clear);
}
bool CheckForbiddenAction(ThreadFrameView frame, EntityHandle entity, ForbiddenType type) {
    int index = int(type) - 1;
    if (uint32_t(index) >= std::size(Counters)) return false;
    const Forbidden* forbidden = frame->TryGet<Forbidden>(entity);
    return forbidden && forbidden->*Counters[index] > 0;
}

bool AddForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId) {
    Forbidden* forbidden = frame->TryGet<Forbidden>(entity);
    if (!forbidden) return false;
    auto buffs = frame->Resolve(forbidden->BuffDict);
    if (int32_t* count = buffs.TryGet(buffId))
        ++*count;
    else
        buffs.Add(buffId, 1);
    return true;
}
bool RemoveForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId) {
    return ChangeBuffs(frame, entity, buffId, Lift);
}
bool ResetForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId) {
    return ChangeBuffs(frame, entity, buffId, Clear);
}
bool CheckForbiddenBuff(ThreadFrameView frame, EntityHandle entity, int32_t buffId) {
    const Forbidden* forbidden = frame->TryGet<Forbidden>(entity);
    const int32_t* count = forbidden ? frame->Resolve(forbidden->BuffDict).TryGet(buffId) : nullptr;
    return count && *count > 0;
}

} // namespace sim::ForbiddenSystem
