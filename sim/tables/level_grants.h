#pragma once
#include <string>
#include <vector>

// Modifiers and state graphs granted by a level or by equipment: ids as text, and parsed.
namespace sim {

struct LevelGrants {
    std::string HarmFilterIds, RecoverFilterIds, AvatarFilterIds, WeaponFilterIds, SdVarFilterIds, TacFilterIds,
        PickCostFilterIds, GraphIds;

    std::vector<int32_t> HarmIds, RecoverIds, AvatarIds, WeaponIds, SdVarIds, TacIds, PickCostIds;
    std::vector<int32_t> GIds; // ids of the state graphs

    void Parse();
};

} // namespace sim
