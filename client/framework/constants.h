#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "common/ordered_map.h"
#include "common/record.h"
#include "common/task.h"
#include "common/value.h"

namespace client {

// How a battle went for the own player; the backend gets it once.
struct LogGameData {
    std::string roomId;
    int32_t userId = 0;
    int32_t skillCastCount = 0;
    std::map<int32_t, int32_t> weaponKillMap, weaponHitMap, weaponAttackMap, weaponHramMap; // by weapon
    int32_t mainHandWeaponId = 0, offHandWeaponId = 0;
    RECORD(LogGameData, 0, roomId, userId, skillCastCount, weaponKillMap, weaponHitMap, weaponAttackMap, weaponHramMap,
           mainHandWeaponId, offHandWeaponId)
};

// What several screens and the scripts share about the session.
namespace Constants {

extern bool NetWorkIsError; // from the loss of the match connection until the player has confirmed it

int32_t MaxCount();                       // of players shown
std::string GetNumStr(int32_t num);       // 42 as its two digits' sprites
std::string GetRatio(float num);          // kept in tenths: 25 is "2.5"
std::string ByteToMbOrKb(uint64_t bytes); // "512K", "1.5M"
bool InGameScene();
bool IsShowFPS();
void SetIsShowFPS(bool isShown);

common::Task<> OnNetWorkError(); // the match connection is lost: tells the player and leads on
void InitLobby();                // forgets the last battle
void Logout();                   // to the login scene

using PlayerValues = common::OrderedMap<std::string, common::Value>;
common::Task<std::map<int32_t, PlayerValues>> GetPlayerData(std::vector<int32_t> userIds);
// These let nobody wait and never fail.
void PostLogData(const LogGameData& record);
void GetAccountPrivacy();
void SetAccountPrivacy();

} // namespace Constants
} // namespace client
