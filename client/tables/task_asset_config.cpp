#include "client/tables/task_asset_config.h"

#include <algorithm>

#include "client/framework/time_utils.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(TaskAssetConfig)

namespace {

struct Tasks {
    RowIndex<int32_t, AssetTaskData> ById;
    int32_t StaminaTopValue = 0, StaminaRecoverValue = 0;
    void Build(TaskAssetConfig& table) {
        StaminaTopValue = table.staminaTopValue;
        StaminaRecoverValue = table.staminaRecoverValue;
        TaskAssetConfig::DailyCanRefresh = table.dailyCanRefresh;
        ById.Fill(table.tasks, &AssetTaskData::id, "TaskAssetConfig.tasks.id");
    }
};
struct Stages {
    RowIndex<int32_t, AssetTaskStageData> ById;
    std::unordered_map<TaskType, std::vector<const AssetTaskStageData*>> OfType;
    void Build(TaskAssetConfig& table) {
        for (const AssetTaskStageData& stage : table.stages) {
            ById.Add(stage.id, stage, "TaskAssetConfig.stages.id");
            OfType[stage.type].push_back(&stage);
        }
    }
};

} // namespace

const engine::Sprite* AssetTaskData::IconSprite() const { return LoadNamed(sprite); }

int64_t TaskAssetConfig::DailyRefreshTime() { return TimeUtils::GetTargetTimeStamp(Instance().dailyRefreshHour, 0, 0); }
int64_t TaskAssetConfig::DailyRefreshTime2() {
    int64_t today = DailyRefreshTime();
    return today >= TimeUtils::NowTimeStamp() ? today : today + 86400;
}
int32_t TaskAssetConfig::StaminaTopValue() { return IndexOf<Tasks, TaskAssetConfig>().StaminaTopValue; }
int32_t TaskAssetConfig::StaminaRecoverValue() { return IndexOf<Tasks, TaskAssetConfig>().StaminaRecoverValue; }
const AssetTaskData& TaskAssetConfig::GetData(int32_t id) {
    return IndexOf<Tasks, TaskAssetConfig>().ById.GetOrEmpty(id);
}
const AssetTaskStageData& TaskAssetConfig::GetStage(int32_t id) {
    return IndexOf<Stages, TaskAssetConfig>().ById.GetOrEmpty(id);
}
const std::vector<const AssetTaskStageData*>& TaskAssetConfig::GetStages(TaskType type) {
    static const std::vector<const AssetTaskStageData*> none;
    const auto& types = IndexOf<Stages, TaskAssetConfig>().OfType;
    auto found = types.find(type);
    return found == types.end() ? none : found->second;
}
int32_t TaskAssetConfig::GetStageCount(TaskType type) {
    int32_t count = 0;
    for (const AssetTaskStageData* stage : GetStages(type)) count = std::max(count, stage->count);
    return count;
}

} // namespace client
