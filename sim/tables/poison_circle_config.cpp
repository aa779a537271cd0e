#include "sim/tables/poison_circle_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

PerScene<std::shared_ptr<const PoisonCircleConfig>> s_poisonCircleTable;

const PoisonCircleConfig& Table() {
    static const PoisonCircleConfig none;
    return *s_poisonCircleTable ? **s_poisonCircleTable : none;
}

} // namespace

REGISTER_ASSET(PoisonCircleConfig);
void PoisonCircleConfig::Read(const common::JsonValue& json) {
    ReadValue(json, *this);
    json.At("PoisonCircles"); // the list is required, even if empty
}

void PoisonCircleConfig::InitConfig(FrameCore& f) {
    auto table = FindSceneTable<PoisonCircleConfig>(f);
    HarmInterval1 = std::max(1, table->HarmInterval);
    s_poisonCircleTable = table;
}

FixedNum PoisonCircleConfig::GetFirstCircleRadius() { return Table().FirstCircleRadius; }
FixedNum PoisonCircleConfig::GetCoefficient() { return Table().PoisonCircleCoefficient; }
FixedVector3 PoisonCircleConfig::GetCenterPosition() { return Table().CenterPosition; }
int32_t PoisonCircleConfig::GetGraphId() { return Table().GraphId; }
int32_t PoisonCircleConfig::GetFirstCircleDelayTime() { return Table().FirstCircleDelayTime; }

int32_t PoisonCircleConfig::GetMaxIndex() { return int32_t(Table().PoisonCircles.size()) - 1; }
const PoisonCircleData* PoisonCircleConfig::GetPoisonCircleDataByIndex(int32_t index) {
    if (index < 0) throw common::ArgumentOutOfRangeError("index");
    return index > GetMaxIndex() ? nullptr : &Table().PoisonCircles[size_t(index)];
}
FixedNum PoisonCircleConfig::GetFinalCircleRadius() {
    return Table().PoisonCircles.empty() ? Table().FirstCircleRadius : Table().PoisonCircles.back().MinRadius;
}

} // namespace sim
