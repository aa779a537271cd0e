#pragma once
#include "sim/model/harm_source.h"
#include "sim/model/record.h"

namespace sim {

// Parameters of damage and recovery.
struct HarmInfo {
    HarmSource Source{};
    int32_t Val = 0;                      // requested damage; after it is dealt, the damage actually taken
    Bool32 IsExtra;                       // shown as a separate damage number
    sim::WeaponHarmType WeaponHarmType{}; // only if Source is Weapon
    EntityHandle SourceEntity;            // entity that is credited
    RECORD(HarmInfo, 547, Source, Val, IsExtra, WeaponHarmType, SourceEntity)
};

struct RecoverInfo {
    int32_t Val = 0;
    RecoverSource Source{};
    RecoverType Type{};
    RECORD(RecoverInfo, 503, Val, Source, Type)
};

} // namespace sim
