#pragma once
#include "sim/model/harm_source.h"
#include "sim/model/record.h"

namespace sim {

// How combat hands harm and recovery around.
struct HarmInfo {
    HarmSource Source{};
    int32_t Val = 0;                      // what was asked for; once dealt, what was taken
    Bool32 IsExtra;                       // shown as a damage number of its own
    sim::WeaponHarmType WeaponHarmType{}; // when Source is Weapon
    EntityHandle SourceEntity;            // who is credited
    RECORD(HarmInfo, 547, Source, Val, IsExtra, WeaponHarmType, SourceEntity)
};

struct RecoverInfo {
    int32_t Val = 0;
    RecoverSource Source{};
    RecoverType Type{};
    RECORD(RecoverInfo, 503, Val, Source, Type)
};

} // namespace sim
