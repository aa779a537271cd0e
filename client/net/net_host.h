#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "client/framework/hook.h"
#include "common/task.h"
#include "common/value.h"

namespace client {

struct LocalPlayData;

// What matchmaking, team rooms and the match connection take from the rest of the client.
struct NetHost {
    // For access over HTTP. It lies in the protected storage, which may ask the player for a password: what is sent
    // before the start has come to the accounts goes without.
    Hook<std::string()> Token;
    // Settings.
    Hook<bool()> WantsBots;
    Hook<int()> AndroidLevel;                                               // of the system; 0: it is another one
    std::function<bool(const std::string& permission)> IsPermissionGranted; // none: nobody has to ask
    std::function<common::Task<>(const std::string& permission)> AskForPermission;
    std::function<common::Task<std::string>(const std::string& path, const std::string& json)> PostToBackend;
    // Scripts.
    Hook<void(const std::string& event, const std::vector<common::Value>& args)> TellScripts;
    // Screens and the battle flow.
    Hook<void(int32_t players)> ShowMatchPlayerCount;
    Hook<bool()> InGame;    // in an online battle room
    Hook<void()> EnterRoom; // for the room that BattleMatchData holds
    Hook<void()> ShowLoading;
    Hook<void(const std::string& map)> SetMap; // whose scene is loaded next
    Hook<void()> LoadMap;
    Hook<void()> InitLobby;                     // forgets the last battle
    Hook<void(int32_t players)> EnterLocalRoom; // the next room that is entered is an offline game
    Hook<std::string()> RandomName;             // for a robot
    Hook<std::vector<LocalPlayData>(const std::string& map)> ChallengePlayers;
    Hook<void()> OnNetWorkError;
    std::function<common::Task<bool>()> RenewSignIn;    // true: its token is good again; none: nobody can
    Hook<void(const std::string& why)> AskToLogInAgain; // the player reads it
};
NetHost& Host();

} // namespace client
