#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "client/net/battle_result_data.h"
#include "common/ordered_map.h"
#include "common/task.h"
#include "common/value.h"

namespace client {

// Functions for several screens and the scripts.
namespace Constants {

int32_t MaxCount();                       // maximum number of players to show
std::string GetRatio(float num);          // num in tenths: 25 gives "2.5"
std::string ByteToMbOrKb(uint64_t bytes); // "512K", "1.5M"
bool IsShowFPS();
void SetIsShowFPS(bool isShown);

common::Task<> OnNetWorkError(); // for a lost match connection: shows why, then opens the lobby
void InitLobby();                // resets the data of the last battle
void ToLogin();                  // opens the login screen, which signs in again with a stored session
void Logout();

using PlayerValues = common::OrderedMap<std::string, common::Value>;
common::Task<std::map<int32_t, PlayerValues>> GetPlayerData(std::vector<int32_t> userIds);
// These run in the background. Errors of the backend are ignored.
void PostLogData(const LogGameData& record);
void GetAccountPrivacy();
void SetAccountPrivacy();

} // namespace Constants
} // namespace client
