#pragma once
#include <string_view>
#include <utility>
#include <vector>

#include "server/accounts/services.h"
#include "wire/match_packets.h"

// Progress of a player's tasks and achievements.
namespace server {

// Counts by the beginning of the key of the task's text: {"Task_Kill", 3}.
using TaskCounts = std::vector<std::pair<std::string_view, int32_t>>;

TaskCounts TaskCountsOf(const GameMode& mode, const wire::BattlePlayerResult& own, int32_t rank);
// Adds to the progress and gives the rewards for what is completed. Returns the changed tasks.
std::vector<wire::MissionChangePacket> Count(const ServerTables& tables, Profile& profile, const TaskCounts& counts);
// The counts of a hero's first battle; empty if it isn't the first.
TaskCounts FirstBattleOf(Profile& profile, int32_t heroId);

// Gives the player tasks of each type, as many as its last stage needs; without stages, all. Tasks of the given type
// are replaced by others where possible; tasks of other types keep their progress.
void RenewTasks(const ServerTables& tables, Profile& profile, std::string_view type);
// Replaces the daily tasks once a day after all of them are completed. False: not possible now.
bool RefreshDailyTasks(const ServerTables& tables, Profile& profile);

} // namespace server
