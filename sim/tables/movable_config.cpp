#include "sim/tables/movable_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<MovableData> s_movableDict;
TableStatics s_movableStatics(s_movableDict, MovableConfig::Acceleration1);

} // namespace

TABLE_ASSET(MovableConfig)

void MovableConfig::InitConfig(FrameCore& f) {
    if (s_movableDict) return;
    auto table = FindInvariantTable<MovableConfig>(f, "MovableConfig");
    s_movableDict = BuildIndex(table, table->Movables, &MovableData::Id);
    Acceleration1 = table->Acceleration;
}

const MovableData& MovableConfig::GetData(int32_t id) { return s_movableDict.GetOrEmpty(id); }

} // namespace sim
