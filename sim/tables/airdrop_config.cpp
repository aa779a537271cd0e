#include "sim/tables/airdrop_config.h"

#include "lockstep/math/fixed_math.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::shared_ptr<const AirdropConfig>> s_airdropTable;
PerScene<TableIndex<AirDropData>> s_airdropDic;
PerScene<TableIndex<AirdropPoint>> s_pointDic;

} // namespace

TABLE_ASSET(AirdropConfig)

void AirdropConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<AirdropConfig>(f);
    s_airdropDic = BuildIndex(table, table->AirDrops, &AirDropData::Id);
    s_pointDic = BuildIndex(table, table->Points, &AirdropPoint::Id);
    s_airdropTable = table;
}

const std::vector<AirDropData>& AirdropConfig::GetAllAirdrop() {
    return RecordsOf(*s_airdropTable, &AirdropConfig::AirDrops);
}
const std::vector<AirdropPoint>& AirdropConfig::AllPoints() {
    return RecordsOf(*s_airdropTable, &AirdropConfig::Points);
}

const AirDropData& AirdropConfig::GetAirdropDataById(int32_t id) {
    return s_airdropDic->Get(id, "AirdropConfig__GetAirdropDataById__NotFound__");
}
const AirdropPoint& AirdropConfig::GetAirdropPointById(int32_t id) {
    return s_pointDic->Get(id, "AirdropConfig__GetAirdropPointById__NotFound__");
}

void AirdropConfig::GetAirDropPointsInCircleArea(FixedVector3 center, FixedNum radius,
                                                 std::vector<AirdropPoint>& back) {
    for (const AirdropPoint& point : AllPoints())
        if (Distance(point.Point.XZ(), center.XZ()) < radius) back.push_back(point);
}

} // namespace sim
