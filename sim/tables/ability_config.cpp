#include "sim/tables/ability_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<AbilityData> s_abilityDb;
int32_t s_gCd = 0;
TableStatics s_abilityStatics(s_abilityDb, s_gCd);

} // namespace

TABLE_ASSET(AbilityConfig)

bool AbilitySpellState::Allows(CombatState state, bool other) const {
    using S = AbilitySpellState;
    static constexpr bool S::* Fields[] = {
        &S::Idle, &S::Aim, &S::Attack, &S::Reload, &S::Throwing, &S::Switch, &S::ReplenishBlood,
        &S::Pick, nullptr, &S::Fall,   nullptr,    nullptr,      &S::Ghost};
    static_assert(int(CombatState::Ghost) + 1 == std::size(Fields));
    const bool S::* field = uint32_t(state) < std::size(Fields) ? Fields[uint32_t(state)] : nullptr;
    return field ? this->*field : other;
}

void AbilityConfig::InitConfig(FrameCore& f) {
    if (s_abilityDb) return;
    auto table = FindInvariantTable<AbilityConfig>(f, "AbilityConfig");
    s_abilityDb = BuildIndex(table, table->Abilitys, &AbilityData::Id);
    s_gCd = table->GCd;
}

const AbilityData& AbilityConfig::GetAbilityDataById(int32_t abilityId) {
    return s_abilityDb.Get(abilityId, "AbilityConfig__GetAbilityDataById__NotFound__");
}

int32_t AbilityConfig::GetGCd() { return s_gCd; }
int32_t AbilityConfig::GetCd(int32_t maxLayer, int32_t cd) { return maxLayer != 0 ? s_gCd : std::max(s_gCd, cd); }

} // namespace sim
