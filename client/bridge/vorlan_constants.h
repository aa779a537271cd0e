#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "client/net/match_flow.h"
#include "common/lifetimes.h"

// Starts and ends a battle's session. A start stays pending while the battle's scene loads; the scene's root then runs
// it.
namespace lockstep {
class SessionCommunicator;
class SimGame;
} // namespace lockstep
namespace client::VorlanConstants {

// In an online battle, until the lobby opens.
inline constexpr MatchFlow::ComputedValue<bool> InGame{&MatchFlow::IsInRoom};

// Set by tools that test battles under network conditions: offline battles then run over this connection.
inline auto& LocalConnection = common::PerGame<std::function<std::unique_ptr<lockstep::SessionCommunicator>()>>();

void EnterRoom(std::function<void()> joinBack = {}); // online: loads the map and shows the loading screen
void SetEnterLocalRoomCall(int playerCount);         // offline: sets the pending start, replacing any other
void CombatAwake();                                  // runs the pending start

void StartVorlanGame(int initialFrame, std::vector<std::byte> frameData);
void StartLocalVorlanGame(int playerCount);

// Sends the player's join data. The key names the caller in the log.
void SyncInput(lockstep::SimGame& game, std::string_view key);
// Call it about once a second: sends join data until the battle knows the player, then starts the match.
void CheckPlayersInRoom();
int Ping(); // milliseconds; 0 without a session

void LeaveRoom();
void ResetClient(); // ends every session

} // namespace client::VorlanConstants
