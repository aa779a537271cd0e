#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class FilterType : int32_t { Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost };
ENUM_NAMES(FilterType, Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost)

// Active modifiers of an entity: a reference count for each filter id. An entry is removed when its count reaches 0.
struct FilterContainer {
    FrameDictionaryRef<int32_t, int32_t> AvatarFilterDict;
    FrameDictionaryRef<int32_t, int32_t> HarmFilterDict;
    FrameDictionaryRef<int32_t, int32_t> PickCostFilterDict;
    FrameDictionaryRef<int32_t, int32_t> RecoverFilterDict;
    FrameDictionaryRef<int32_t, int32_t> SdVarFilterDict;
    FrameListRef<int32_t> SdVarFilterIds; // initial ids from the entity template
    FrameDictionaryRef<int32_t, int32_t> TacFilterDict;
    FrameDictionaryRef<int32_t, int32_t> WeaponFilterDict;
    RECORD(FilterContainer, 661, AvatarFilterDict, HarmFilterDict, PickCostFilterDict, RecoverFilterDict,
           SdVarFilterDict, SdVarFilterIds, TacFilterDict, WeaponFilterDict)
};

} // namespace sim
