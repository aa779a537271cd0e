#include "server/prizes/task_progress.h"

#include <algorithm>

#include "common/ordered_map.h"
#include "server/prizes/prizes.h"

namespace server {
namespace {

const TaskRow* TaskOf(const ServerTables& tables, int32_t id) {
    auto row = std::ranges::find(tables.Tasks, id, &TaskRow::Id);
    return row == tables.Tasks.end() ? nullptr : &*row;
}

void PayTask(const ServerTables& tables, Profile& profile, const TaskRow& done) {
    GiveAll(tables, profile, done.Rewards, {"Task", done.Id});
    auto isDone = [&](const TaskProgress& task) {
        const TaskRow* row = TaskOf(tables, task.Id);
        return row && row->Type == done.Type && task.Progress >= row->TotalValue;
    };
    const auto count = std::ranges::count_if(profile.Result.TaskList, isDone);
    for (const StageRow& stage : tables.Stages)
        if (stage.Type == done.Type && stage.Count == count)
            Give(tables, profile, stage.RewardItemId, stage.RewardItemCount, {"Stage", stage.Id});
}

int32_t& ProgressOf(Profile& profile, int32_t achievement) {
    auto found = std::ranges::find(profile.Achievements, achievement, &TaskProgress::Id);
    return found == profile.Achievements.end() ? profile.Achievements.emplace_back(achievement, 0).Progress
                                               : found->Progress;
}
void CountAchievement(const ServerTables& tables, Profile& profile, std::string_view what, int32_t count) {
    auto counts = [&](const AchievementRow& row) { return row.DescKey.starts_with(what); };
    auto first = std::ranges::find_if(tables.AchievementList, counts);
    if (first == tables.AchievementList.end()) return;
    int32_t& progress = ProgressOf(profile, first->Type);
    const int32_t before = std::exchange(progress, progress + count);
    for (const AchievementRow& row : tables.AchievementList)
        if (row.Type == first->Type && row.Total > before && row.Total <= progress)
            profile.Won.push_back({"Achievement", row.Id, 0, row.Point}); // Count holds the points
}
int32_t Points(const ServerTables& tables, Profile& profile) {
    int32_t points = 0;
    for (const AchievementRow& row : tables.AchievementList)
        if (ProgressOf(profile, row.Type) >= row.Total) points += row.Point;
    return points;
}

} // namespace

TaskCounts TaskCountsOf(const GameMode& mode, const wire::BattlePlayerResult& own, int32_t rank) {
    const int32_t fruit = mode.HasSides() ? own.PickNum : 0, won = rank == 1, isIn3 = rank <= 3 && !mode.HasSides();
    return {{"Task_Play", 1},
            {"Task_First", 1},
            {"Task_Kill", own.KillNum},
            {"Task_Loot", own.PickNum}, // in the versus mode, the value of the fruit: their number isn't reported
            {"Task_Heal", own.Cure},
            {"Task_Harm", own.TotalHarmVal},
            {"Task_Throw", own.UseTacNum},
            {"Task_Pistol", own.WeaponHarm.W2Val},
            {"Task_Live", own.SurviveTime / 30}, // seconds
            {"Task_Top3", isIn3},
            {"Task_Boss", own.KillEliteNpcNum},
            {"Task_Team", mode.TeamSize > 1},
            {"Task_Rifle", own.WeaponHarm.W5Val > 0},
            {"Task_Win", won},
            {"Task_Fruit", fruit},
            {"Achievement_Kills", own.KillNum},
            {"Achievement_Wins", won},
            {"Achievement_Fruit", fruit}};
}

TaskCounts FirstBattleOf(Profile& profile, int32_t heroId) {
    if (std::ranges::count(profile.Heroes, heroId) > 0) return {};
    profile.Heroes.push_back(heroId);
    return {{"Achievement_Heroes", 1}, {"Task_Hero", profile.Heroes.size() > 1}};
}

std::vector<wire::MissionChangePacket> Count(const ServerTables& tables, Profile& profile, const TaskCounts& counts) {
    std::vector<wire::MissionChangePacket> changes;
    const int32_t before = Points(tables, profile);
    for (const auto& [what, count] : counts) {
        for (TaskProgress& task : profile.Result.TaskList) {
            const TaskRow* row = TaskOf(tables, task.Id);
            if (!row || !row->Desc.starts_with(what)) continue;
            const int32_t change = std::clamp(count, 0, std::max(0, row->TotalValue - task.Progress));
            if (change == 0) continue;
            task.Progress += change;
            changes.push_back({task.Id, change});
            if (task.Progress == row->TotalValue) PayTask(tables, profile, *row);
        }
        CountAchievement(tables, profile, what, std::clamp(count, 0, 100'000));
    }
    const int32_t now = Points(tables, profile);
    for (const PointsRow& row : tables.AchievementRateList)
        if (row.Total > before && row.Total <= now) GivePrize(tables, profile, row.PrizeId, {"Rank", row.Id});
    return changes;
}

void RenewTasks(const ServerTables& tables, Profile& profile, std::string_view type) {
    const std::vector<TaskProgress> before = std::exchange(profile.Result.TaskList, {});
    common::OrderedMap<std::string_view, std::vector<const TaskRow*>> types;
    for (const TaskRow& row : tables.Tasks) types.GetOrAdd(row.Type).push_back(&row);
    for (const auto& [each, rows] : types) {
        size_t wanted = 0, next = 0; // the number of tasks, and the row after the last one that the player has had
        for (const StageRow& stage : tables.Stages)
            if (stage.Type == each) wanted = std::max(wanted, size_t(std::max(stage.Count, 0)));
        if (wanted == 0 || wanted > rows.size()) wanted = rows.size();
        std::vector<TaskProgress> chosen;
        for (const TaskProgress& old : before) {
            const auto row = std::ranges::find(rows, old.Id, &TaskRow::Id);
            if (row == rows.end()) continue;
            if (each != type && chosen.size() < wanted) chosen.push_back(old);
            next = size_t(row - rows.begin()) + 1;
        }
        for (size_t i = 0; i < rows.size() && chosen.size() < wanted; ++i) {
            const int32_t id = rows[(next + i) % rows.size()]->Id;
            if (std::ranges::count(chosen, id, &TaskProgress::Id) == 0) chosen.push_back({id});
        }
        profile.Result.TaskList.insert(profile.Result.TaskList.end(), chosen.begin(), chosen.end());
    }
}

bool RefreshDailyTasks(const ServerTables& tables, Profile& profile) {
    const std::string refreshed = "Tasks"; // in Profile::Bought, which is cleared each day
    const bool areDone = std::ranges::all_of(profile.Result.TaskList, [&](const TaskProgress& task) {
        const TaskRow* row = TaskOf(tables, task.Id);
        return !row || row->Type != "Daily" || task.Progress >= row->TotalValue;
    });
    if (!tables.DailyCanRefresh || !areDone || std::ranges::count(profile.Bought, refreshed) > 0) return false;
    profile.Bought.push_back(refreshed);
    RenewTasks(tables, profile, "Daily");
    return true;
}

} // namespace server
