#include "sim/tables/level_grants.h"

#include "sim/tables/table_load.h"

namespace sim {

void LevelGrants::Parse() {
    HarmIds = ParseInts(HarmFilterIds);
    RecoverIds = ParseInts(RecoverFilterIds);
    AvatarIds = ParseInts(AvatarFilterIds);
    WeaponIds = ParseInts(WeaponFilterIds);
    SdVarIds = ParseInts(SdVarFilterIds);
    TacIds = ParseInts(TacFilterIds);
    PickCostIds = ParseInts(PickCostFilterIds);
    GIds = ParseInts(GraphIds);
}

} // namespace sim
