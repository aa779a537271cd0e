#pragma once
#include <functional>
#include <string>

#include "client/net/match_connection.h"
#include "client/net/match_flow.h"
#include "client/net/match_manager.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "common/lifetimes.h"

// Matchmaking for scripts and screens: the selected mode and the request. match_connection.h has the connection to the
// battle.
namespace client::MatchUtils {

inline constexpr MatchFlow::ComputedValue<int64_t> StartMatchTime{&MatchFlow::SearchedSince},
    SuccessMatchTime{&MatchFlow::FoundAt};
inline auto& QueueName = common::PerPlayer<std::string>("battle_royale_single"); // of the selected mode
inline auto& ModeId = common::PerPlayer<int32_t>();
inline auto& MatchData = common::PerPlayer<client::MatchData>(); // the request

client::MatchQueueData MatchQueueData(); // of QueueName
GameModeData ModeData();
bool IsReward();
void SetModeByQueueName(const std::string& queueName);
void SetModeById(int32_t id);
void SetQueueName(const std::string& queueName); // only of the request, not of the selected mode
void SetPlayers(std::vector<wire::MatchPlayer> players);

void UpdateStartMatchTime(int64_t time); // ms since 1970; -1: none, 0: now
void UpdateSuccessMatchTime(bool isReset);
void ResetMatchTime();

void InitMatchUtils();
common::Task<RoomCheck> AskForRoom(int32_t timeout); // timeout in ms; whether there is a match room to rejoin
common::Task<std::optional<wire::RoomCheckResponse>> CheckRoomAsync();
common::Task<> Match(MatchService::StartCallback callback);
common::Task<> CancelMatch(Callback callback);
common::Task<> CompleteMatch(Callback callback);

} // namespace client::MatchUtils
