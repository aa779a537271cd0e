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

// What several screens and the scripts share about the session.
namespace Constants {

int32_t MaxCount();                       // of players shown
std::string GetRatio(float num);          // kept in tenths: 25 is "2.5"
std::string ByteToMbOrKb(uint64_t bytes); // "512K", "1.5M"
bool IsShowFPS();
void SetIsShowFPS(bool isShown);

common::Task<> OnNetWorkError(); // the match connection is lost: tells the player and leads on
void InitLobby();                // forgets the last battle
void ToLogin();                  // where whoever hasn't logged out is signed in again by what is kept
void Logout();

using PlayerValues = common::OrderedMap<std::string, common::Value>;
common::Task<std::map<int32_t, PlayerValues>> GetPlayerData(std::vector<int32_t> userIds);
// These let nobody wait and never fail.
void PostLogData(const LogGameData& record);
void GetAccountPrivacy();
void SetAccountPrivacy();

} // namespace Constants
} // namespace client
