#pragma once
#include "client/tables/table.h"
#include "common/enum_names.h"

namespace client {

enum class TaskType : int32_t { Daily, Season, Newbie, Activity };
ENUM_NAMES(TaskType, Daily, Season, Newbie, Activity)

struct AssetTaskData {
    std::string remark;
    int32_t id = 0;
    TaskType type{};
    std::string desc;
    SpriteAsset sprite;
    int32_t totalValue = 0;
    std::vector<int32_t> rewards; // pairs of item id and count
    RECORD(AssetTaskData, 0, remark, id, type, desc, sprite, totalValue, rewards)
    bool IsNull() const { return id == 0; }
    int32_t RewardCount() const { return int32_t(rewards.size()) / 2; }
    const engine::Sprite* IconSprite() const; // null: none
};
struct AssetTaskStageData {
    std::string remark;
    int32_t id = 0;
    TaskType type{};
    int32_t count = 0; // number of tasks
    int32_t rewardItemId = 0, rewardItemCount = 0;
    int32_t stage = 0;
    RECORD(AssetTaskStageData, 0, remark, id, type, count, rewardItemId, rewardItemCount, stage)
};

class TaskAssetConfig : public ClientTable<TaskAssetConfig> {
  public:
    int32_t dailyRefreshHour = 0; // hour in UTC
    int32_t newbieTotalStage = 5;
    int32_t staminaTopValue = 300, staminaRecoverValue = 30;
    bool dailyCanRefresh = false;
    std::vector<AssetTaskData> tasks;
    std::vector<AssetTaskStageData> stages;
    RECORD(TaskAssetConfig, 0, dailyRefreshHour, newbieTotalStage, staminaTopValue, staminaRecoverValue,
           dailyCanRefresh, tasks, stages)
    static constexpr const char* Path = "Assets/Packages/Configs/TaskAssetConfig.asset";

    static int32_t StaminaTopValue();
    static int32_t StaminaRecoverValue();
    static inline bool DailyCanRefresh = false; // set when the tasks are first accessed
    static int64_t DailyRefreshTime();          // today's refresh time
    static int64_t DailyRefreshTime2();         // the next refresh time
    static int32_t NewbieTotalStage() { return Instance().newbieTotalStage; }
    static const AssetTaskData& GetData(int32_t id); // returns an empty record if not found
    static const AssetTaskStageData& GetStage(int32_t id);
    static const std::vector<const AssetTaskStageData*>& GetStages(TaskType type);
    static int32_t GetStageCount(TaskType type); // the highest count of its stages
};

} // namespace client
