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

// Hooks through which the network code uses the rest of the client.
struct NetHost {
    // The access token for HTTP calls. It is in the protected storage, which may ask the player for a password:
    // requests before the accounts are initialized are sent without it.
    Hook<std::string()> Token;
    // Settings.
    Hook<bool()> WantsBots;
    Hook<int()> AndroidLevel;                                               // Android's API level; 0: another system
    std::function<bool(const std::string& permission)> IsPermissionGranted; // unset: no permission is needed
    std::function<common::Task<>(const std::string& permission)> AskForPermission;
    std::function<common::Task<std::string>(const std::string& path, const std::string& json)> PostToBackend;
    // Scripts.
    Hook<void(const std::string& event, const std::vector<common::Value>& args)> NotifyScripts;
    // Screens and the battle flow.
    Hook<void(int32_t players)> ShowMatchPlayerCount;
    Hook<bool()> InGame;    // in an online battle room
    Hook<void()> EnterRoom; // enters the room in BattleMatchData
    Hook<void()> ShowLoading;
    Hook<void(const std::string& map)> SetMap; // the map to load next
    Hook<void()> LoadMap;
    Hook<void()> InitLobby;                     // resets the data of the last battle
    Hook<void(int32_t players)> EnterLocalRoom; // makes the next room an offline battle
    Hook<std::string()> RandomName;             // for a bot
    Hook<std::vector<LocalPlayData>(const std::string& map)> ChallengePlayers;
    Hook<void()> OnNetWorkError;
    std::function<common::Task<bool>()> RenewSignIn;    // true: the token is valid again; unset: not possible
    Hook<void(const std::string& why)> AskToLogInAgain; // `why` is shown to the player
};
NetHost& Host();

} // namespace client
