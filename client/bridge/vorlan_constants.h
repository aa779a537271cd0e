#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "client/net/match_way.h"
#include "common/lasting.h"

// The one way into and out of a battle's session. A start stays pending while the battle's scene loads; the scene's
// root then runs it.
namespace lockstep {
class SessionCommunicator;
class SimGame;
} // namespace lockstep
namespace client::VorlanConstants {

inline constexpr MatchWay::Answer<bool> InGame{&MatchWay::IsInRoom}; // an online one's, until the lobby opens

// Set by tools that want to see what a network makes of a battle: offline ones run over it.
inline auto& LocalWire = common::PerGame<std::function<std::unique_ptr<lockstep::SessionCommunicator>()>>();

void EnterRoom(std::function<void()> joinBack = {}); // online: loads the map and shows the loading screen
void SetEnterLocalRoomCall(int playerCount);         // offline: only the pending start, in place of any other
void CombatAwake();                                  // runs the pending start

void StartVorlanGame(int initialFrame, std::vector<std::byte> frameData);
void StartLocalVorlanGame(int playerCount);

void SyncInput(lockstep::SimGame& game, std::string_view key); // the own join data; the key tells the log who asked
void CheckPlayersInRoom(); // about once a second: join data until the battle knows the player, then the match's start
int Ping();                // milliseconds; 0 without a session

void LeaveRoom();
void ResetClient(); // ends every session

} // namespace client::VorlanConstants
