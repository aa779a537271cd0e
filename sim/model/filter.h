#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class FilterType : int32_t { Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost };
ENUM_NAMES(FilterType, Harm, Recover, Avatar, Weapon, SdVar, Tac, PickCost)

// The active modifiers of an entity: how often each filter id is held. An entry goes when its count reaches 0.
struct FilterContainer {
    FrameDictionaryRef<int32_t, int32_t> AvatarFilterDict;
    FrameDictionaryRef<int32_t, int32_t> HarmFilterDict;
    FrameDictionaryRef<int32_t, int32_t> PickCostFilterDict;
    FrameDictionaryRef<int32_t, int32_t> RecoverFilterDict;
    FrameDictionaryRef<int32_t, int32_t> SdVarFilterDict;
    FrameListRef<int32_t> SdVarFilterIds; // as the entity template lists them
    FrameDictionaryRef<int32_t, int32_t> TacFilterDict;
    FrameDictionaryRef<int32_t, int32_t> WeaponFilterDict;
    RECORD(FilterContainer, 661, AvatarFilterDict, HarmFilterDict, PickCostFilterDict, RecoverFilterDict,
           SdVarFilterDict, SdVarFilterIds, TacFilterDict, WeaponFilterDict)
};

} // namespace sim
