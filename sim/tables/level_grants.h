#pragma once
#include <string>
#include <vector>

// Modifiers and state graphs that a level or a piece of equipment grants: ids as content writes them, and parsed.
namespace sim {

struct LevelGrants {
    std::string HarmFilterIds, RecoverFilterIds, AvatarFilterIds, WeaponFilterIds, SdVarFilterIds, TacFilterIds,
        PickCostFilterIds, GraphIds;

    std::vector<int32_t> HarmIds, RecoverIds, AvatarIds, WeaponIds, SdVarIds, TacIds, PickCostIds;
    std::vector<int32_t> GIds; // of the graphs

    void Parse();
};

} // namespace sim
