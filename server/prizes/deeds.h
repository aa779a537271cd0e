#pragma once
#include <string_view>
#include <utility>
#include <vector>

#include "server/accounts/services.h"
#include "wire/match_packets.h"

// What a player has done, counted towards his tasks and achievements.
namespace server {

using Deeds = std::vector<std::pair<std::string_view, int32_t>>; // by the key of the task's text: {"Task_Kill", 3}

Deeds DeedsOf(const GameMode& mode, const wire::BattlePlayerResult& own, int32_t rank);
// Pays what is reached by them. The changes of the tasks.
std::vector<wire::MissionChangePacket> Count(const ServerTables& tables, Profile& profile, const Deeds& deeds);
// A hero counts when he first fights.
Deeds FirstBattleOf(Profile& profile, int32_t heroId);

// Gives him tasks of each type, as many as its last stage asks for; without stages, all. Those of the named type are
// others than he had, as far as there are any; the rest stay, with what he has done of them.
void RenewTasks(const ServerTables& tables, Profile& profile, std::string_view type);
// Other tasks on the same day for whoever has done all of them, once. False: he can't have them now.
bool RefreshDailyTasks(const ServerTables& tables, Profile& profile);

} // namespace server
