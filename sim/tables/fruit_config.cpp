#include "sim/tables/fruit_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<FruitDataInternal> s_fruitDict;
TableStatics s_fruitStatics(s_fruitDict);

} // namespace

TABLE_ASSET(FruitConfig)

void FruitConfig::InitConfig(FrameCore& f) {
    if (s_fruitDict) return;
    auto table = FindInvariantTable<FruitConfig>(f, "FruitAssetConfig");
    s_fruitDict = BuildIndex(table, table->Fruits, &FruitDataInternal::ID);
}

const FruitDataInternal& FruitConfig::GetData(int32_t id) { return s_fruitDict.GetOrEmpty(id); }

} // namespace sim
