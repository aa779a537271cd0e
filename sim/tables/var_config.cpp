#include "sim/tables/var_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<VarData> s_varDict;
std::unordered_map<int64_t, int32_t> s_variants; // by id and skin id
TableStatics s_varStatics(s_varDict, s_variants);

int64_t VariantKey(int32_t id, int32_t skinId) { return int64_t(id) << 32 | uint32_t(skinId); }

} // namespace

TABLE_ASSET(VarConfig)

void VarConfig::InitConfig(FrameCore& f) {
    if (s_varDict) return;
    auto table = FindInvariantTable<VarConfig>(f, "VarConfig");
    std::unordered_map<int64_t, int32_t> variants;
    TableIndex<VarData> dict = BuildIndex(table, table->Vars, &VarData::Id, [&](VarData& data) {
        for (const VarTempData& each : data.VarList) {
            LoadingField = &each.skinId;
            if (!variants.emplace(VariantKey(data.Id, each.skinId), each.value).second)
                throw common::ArgumentError("the skin is listed twice");
        }
    });
    s_variants = std::move(variants);
    s_varDict = std::move(dict);
}

int32_t VarConfig::GetVar(int32_t id, int32_t skinId) {
    auto found = s_variants.find(VariantKey(id, skinId));
    return found == s_variants.end() ? id : found->second;
}

} // namespace sim
