#include "sim/tables/level_grants.h"

#include "sim/tables/arguments.h"

namespace sim {

void LevelGrants::Parse() {
    using CombatUtils::ParseIntArguments;
    HarmIds = ParseIntArguments(HarmFilterIds);
    RecoverIds = ParseIntArguments(RecoverFilterIds);
    AvatarIds = ParseIntArguments(AvatarFilterIds);
    WeaponIds = ParseIntArguments(WeaponFilterIds);
    SdVarIds = ParseIntArguments(SdVarFilterIds);
    TacIds = ParseIntArguments(TacFilterIds);
    PickCostIds = ParseIntArguments(PickCostFilterIds);
    GIds = ParseIntArguments(GraphIds);
}

} // namespace sim
