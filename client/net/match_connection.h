#pragma once
#include <functional>
#include <string>

#include "client/net/battle_match_data.h"
#include "client/net/match_way.h"
#include "common/lasting.h"
#include "common/task.h"

// The connection to a match server, from the ask for it until it has ended. One that is lost is made again as soon as
// the server answers; a battle's session waits meanwhile, and goes on.
namespace client::MatchUtils {

using Callback = std::function<void(bool ok)>;

inline constexpr MatchWay::Answer<bool> InGaming{
    &MatchWay::IsTied}; // a match connection was asked for and hasn't ended
// From the loss of the match connection for good until the player has confirmed it, and what he reads then.
inline auto& NetWorkIsError = common::PerPlayer<bool>();
inline auto& WhyLost = common::PerGame<std::string>("Match Network IS ERROR");
// The match server has taken the connection, but no battle came: the player isn't taken there again by himself.
inline auto& LeavesSilentRoom = common::PerPlayer<bool>();
// He has asked to leave his battle, and no answer came: he isn't taken there again at all.
inline auto& HasLeftRoom = common::PerPlayer<bool>();

void ListenToConnection();                         // once, before the first one
bool Connect(const std::string& ip, int32_t port); // false: no such address
// Told when the connection has ended, or at a refusal. Without answer and settlement in time it counts as lost.
void LeaveMatch(Callback callback);
// Until the connection can be used again; at once when there is none.
common::Task<> ConnectionEnd();
void ForgetConnection(); // it has gone without a word
void EndConnection();    // however far it is; none: nothing
// ms: for an answer to leaving, for the room, and from there until the battle moves; between two tries to come back.
inline auto& LeaveTimeout = common::PerGame<int32_t>(15'000);
inline auto& JoinTimeout = common::PerGame<int32_t>(15'000);
inline auto& BeginTimeout = common::PerGame<int32_t>(45'000);
inline auto& ReturnPause = common::PerGame<int32_t>(1000);
void GiveUp(const char* why); // the player reads it
void RefuseRoom();            // one whose mode this client doesn't have: out of it, and Play works again
void TestStart();
void SendResult(const BattleResult& result);
void Disconnect();

} // namespace client::MatchUtils
