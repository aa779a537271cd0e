#pragma once
#include <functional>
#include <string>

#include "client/net/battle_match_data.h"
#include "client/net/match_way.h"
#include "common/lasting.h"
#include "common/task.h"

// The connection to a match server. When it is lost, the client reconnects as soon as the server answers; a battle's
// session is paused meanwhile.
namespace client::MatchUtils {

using Callback = std::function<void(bool ok)>;

inline constexpr MatchWay::Answer<bool> InGaming{&MatchWay::IsTied}; // connecting, connected or closing
// Set when the client gives up reconnecting, until the player confirms the message in WhyLost.
inline auto& NetWorkIsError = common::PerPlayer<bool>();
inline auto& WhyLost = common::PerGame<std::string>("Match Network IS ERROR");
// The match server accepted the connection, but no battle began: the client doesn't rejoin it automatically.
inline auto& LeavesSilentRoom = common::PerPlayer<bool>();
// The player asked to leave the battle, and got no answer: the client doesn't rejoin it at all.
inline auto& HasLeftRoom = common::PerPlayer<bool>();

void ListenToConnection();                         // once, before the first connection
bool Connect(const std::string& ip, int32_t port); // false: no address
// The callback runs when the connection has ended, or at a refusal. Without response and settlement in time the
// connection counts as lost.
void LeaveMatch(Callback callback);
// Completes when there is no connection any more.
common::Task<> ConnectionEnd();
void ForgetConnection(); // for one whose end no event will report
void EndConnection();    // in any state; without one: does nothing
// Timeouts in ms: for the response to leaving; for joining the room; from there until the battle runs. The last one:
// the pause between attempts to reconnect.
inline auto& LeaveTimeout = common::PerGame<int32_t>(15'000);
inline auto& JoinTimeout = common::PerGame<int32_t>(15'000);
inline auto& BeginTimeout = common::PerGame<int32_t>(45'000);
inline auto& ReturnPause = common::PerGame<int32_t>(1000);
void GiveUp(const char* why); // shown to the player
void RefuseRoom();            // leaves a room whose mode this client doesn't have
void TestStart();
void SendResult(const BattleResult& result);
void Disconnect();

} // namespace client::MatchUtils
