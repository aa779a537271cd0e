#include "sim/tables/movable_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<MovableData> s_dict;
TableStatics s_statics(s_dict, MovableConfig::Acceleration1);

} // namespace

TABLE_ASSET(MovableConfig)

void MovableConfig::InitConfig(FrameCore& f) {
    if (s_dict) return;
    auto table = FindInvariantTable<MovableConfig>(f, "MovableConfig");
    s_dict = BuildIndex(table, table->Movables, &MovableData::Id);
    Acceleration1 = table->Acceleration;
}

const MovableData& MovableConfig::GetData(int32_t id) { return s_dict.GetOrEmpty(id); }

} // namespace sim
