#pragma once
#include <string_view>
#include <utility>
#include <vector>

#include "client/net/packets/match_packets.h"
#include "tools/server/people/services.h"

// What a player has done, counted towards his tasks and achievements.
namespace tools {

using Deeds = std::vector<std::pair<std::string_view, int32_t>>; // by the key of the task's text: {"Task_Kill", 3}

Deeds DeedsOf(const GameMode& mode, const client::BattlePlayerResult& own, int32_t rank);
// Pays what is reached by them. The changes of the tasks.
std::vector<client::MissionChangePacket> Count(const ServerTables& tables, Profile& profile, const Deeds& deeds);
// A hero counts when he first fights.
Deeds FirstBattleOf(Profile& profile, int32_t heroId);

// All tasks of the tables, each with what he has done of it; those of the type begin anew.
void RenewTasks(const ServerTables& tables, Profile& profile, std::string_view type);
// The day's, once more on the same day for whoever has done them all. False: he can't have them now.
bool RefreshDailyTasks(const ServerTables& tables, Profile& profile);

} // namespace tools
