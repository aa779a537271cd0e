#include "sim/tables/condition_config.h"

#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<ConditionData> s_conditionDict;
FixedNum s_rayHeight, s_throwRayHeight, s_correctRayHeight, s_overlapHeight;
TableStatics s_conditionStatics(s_conditionDict, s_rayHeight, s_throwRayHeight, s_correctRayHeight, s_overlapHeight);

} // namespace

TABLE_ASSET(ConditionConfig)

void ConditionConfig::InitConfig(FrameCore& f) {
    if (s_conditionDict) return;
    auto table = FindInvariantTable<ConditionConfig>(f, "ConditionConfig");
    s_conditionDict = BuildIndex(table, table->Conditions, &ConditionData::Id);
    s_rayHeight = table->RayHeight;
    s_throwRayHeight = table->ThrowRayHeight;
    s_correctRayHeight = table->CorrectRayHeight;
    s_overlapHeight = table->OverlapHeight;
}

const ConditionData& ConditionConfig::GetData(int32_t conditionId) {
    return s_conditionDict.Get(conditionId, "ConditionConfig__GetData__NotFound__");
}
FixedNum ConditionConfig::GetRayHeight(bool isThrow) { return isThrow ? s_throwRayHeight : s_rayHeight; }
FixedNum ConditionConfig::GetCorrectRayHeight() { return s_correctRayHeight; }
FixedNum ConditionConfig::GetOverlapHeight() { return s_overlapHeight; }

} // namespace sim
