#include "sim/tables/fruit_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<FruitDataInternal> s_dict;
TableStatics s_statics(s_dict);

} // namespace

TABLE_ASSET(FruitConfig)

void FruitConfig::InitConfig(FrameCore& f) {
    if (s_dict) return;
    auto table = FindInvariantTable<FruitConfig>(f, "FruitAssetConfig");
    s_dict = BuildIndex(table, table->Fruits, &FruitDataInternal::ID);
}

const FruitDataInternal& FruitConfig::GetData(int32_t id) { return s_dict.GetOrEmpty(id); }

} // namespace sim
