#pragma once
#include <functional>
#include <string>

#include "client/net/battle_match_data.h"
#include "client/net/match_flow.h"
#include "common/lifetimes.h"
#include "common/task.h"

// The connection to a match server. A lost connection is restored as soon as the server answers; until then the
// battle's session is paused.
namespace client::MatchUtils {

using Callback = std::function<void(bool ok)>;

// A match connection is being made, or exists.
inline constexpr MatchFlow::ComputedValue<bool> InGaming{&MatchFlow::HasConnection};
// The match connection is lost for good, and the player hasn't confirmed the message yet.
inline auto& NetWorkIsError = common::PerPlayer<bool>();
// The text of the message about a lost match connection.
inline auto& WhyLost = common::PerGame<std::string>("Match Network IS ERROR");
// The match server accepted the connection, but no battle started: the client doesn't rejoin this room by itself.
inline auto& LeavesSilentRoom = common::PerPlayer<bool>();
// A request to leave the battle got no answer: the client never rejoins it.
inline auto& HasLeftRoom = common::PerPlayer<bool>();

void ListenToConnection();                         // call it once, before the first Connect
bool Connect(const std::string& ip, int32_t port); // false: the address is empty
// The callback is called when the connection has ended, or when the server refuses. If the answer or the settlement
// doesn't arrive within LeaveTimeout, the connection is closed as lost.
void LeaveMatch(Callback callback);
// Completes when the connection has ended; at once when there is none.
common::Task<> ConnectionEnd();
void ForgetConnection(); // for a connection whose end raises no event
void EndConnection();    // in any state; does nothing without a connection

inline auto& LeaveTimeout = common::PerGame<int32_t>(15'000);    // ms for the server to complete a leave request
inline auto& JoinTimeout = common::PerGame<int32_t>(15'000);     // ms from Connect to the first room packet
inline auto& BeginTimeout = common::PerGame<int32_t>(45'000);    // ms after JoinTimeout for the battle to start
inline auto& ReconnectInterval = common::PerGame<int32_t>(1000); // ms between two attempts to reconnect

void GiveUp(const char* why); // ends the connection; `why` is shown to the player
void RefuseRoom();            // leaves a room whose mode this client doesn't have
void TestStart();
void SendResult(const wire::BattleResult& result);
void Disconnect();

} // namespace client::MatchUtils
