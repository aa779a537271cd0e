#pragma once
#include <functional>
#include <string>

#include "client/net/match_manager.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "common/lasting.h"

// Matchmaking and the match connection for scripts and screens: the chosen mode, the request, and how a connection
// ends.
namespace client::MatchUtils {

using Callback = std::function<void(bool ok)>;

inline auto& StartMatchTime = common::PerPlayer<int64_t>();
inline auto& SuccessMatchTime = common::PerPlayer<int64_t>();                    // ms since 1970; 0: none
inline auto& QueueName = common::PerPlayer<std::string>("battle_royale_single"); // the chosen mode's
inline auto& ModeId = common::PerPlayer<int32_t>();
inline auto& MatchData = common::PerPlayer<client::MatchData>(); // the request
inline auto& InGaming = common::PerGame<bool>();                 // a match connection was asked for and hasn't ended
extern bool NetWorkIsError; // from the loss of the match connection until the player has confirmed it
// The match server has taken the connection, but no battle came: the player isn't taken there again by himself.
inline auto& LeavesSilentRoom = common::PerPlayer<bool>();

client::MatchQueueData MatchQueueData(); // of QueueName
GameModeData ModeData();
bool IsReward();
void SetModeByQueueName(const std::string& queueName);
void SetModeById(int32_t id);
void SetQueueName(const std::string& queueName); // of the request alone
void SetPlayers(std::vector<MatchPlayer> players);

void UpdateStartMatchTime(int64_t time); // -1: none, 0: now
void UpdateSuccessMatchTime(bool isReset);
void ResetMatchTime();

void InitMatchUtils();
common::Task<std::optional<RoomCheckResponse>> CheckRoomAsync(); // a match room to come back to
common::Task<> Match(MatchService::StartCallback callback);
common::Task<> CancelMatch(Callback callback);
common::Task<> CompleteMatch(Callback callback);

bool Connect(const std::string& ip, int32_t port); // false: no such address
// Told when the connection has ended, or at a refusal. Without answer and settlement in time it counts as lost.
void LeaveMatch(Callback callback);
// Until the connection can be used again; at once when there is none.
common::Task<> ConnectionEnd();
void ForgetConnection(); // it has gone without a word
// ms: for an answer to leaving, for the room, and from there until the battle moves.
extern int32_t LeaveTimeout, JoinTimeout, BeginTimeout;
void RefuseRoom(); // one whose mode this client doesn't have: out of it, and Play works again
void TestStart();
void SendResult(const BattleResult& result);
void Disconnect();

} // namespace client::MatchUtils
