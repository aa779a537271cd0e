#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/lifetimes.h"
#include "common/record.h"

namespace client {

struct ResultTaskData {
    int32_t Id = 0, Progress = 0;
    RECORD(ResultTaskData, 0, Id, Progress)
};
// Set by scripts for the result screen: the player's progress before the battle.
struct ResultLuaData {
    int32_t ChestExp = 0, ChestTopExp = 4;
    bool ChestIsFull = false;
    std::vector<ResultTaskData> TaskList;
    int32_t MasteryScore = 0, MasteryMaxScore = 0;
    int32_t Stamina = 0;
    int32_t SeasonLevel = 0;
    RECORD(ResultLuaData, 0, ChestExp, ChestTopExp, ChestIsFull, TaskList, MasteryScore, MasteryMaxScore, Stamina,
           SeasonLevel)
};

// The signed-in player, as set by login and lobby. The tokens are stored only in the system's protected storage.
namespace GameData {

constexpr const char* RefreshTokenKey = "Refresh-Token-Key";
constexpr const char* AccessTokenKey = "Access-Token-Key";
constexpr int32_t RefreshTokenTime = 3'600'000; // ms after which the tokens should be renewed

void UpdateToken(std::string_view refresh, std::string_view access, bool isGuest);
bool NeedRefreshToken();
std::string UserToken();   // the refresh token; empty: none
std::string AccessToken(); // empty: none
void SetAccessToken(std::string_view token);
void ClearTokens();
// With a newer client: this one stops using the account.
inline auto& IsSignedInElsewhere = common::PerPlayer<bool>();

int32_t UserId();
void SetUserId(int32_t id);
const std::string& UserName();
void SetUserName(const std::string& name);
int32_t AvatarId();           // of the selected hero
void SetAvatarId(int32_t id); // 0: the first hero
inline auto& SkinId = common::PerPlayer<int32_t>();
inline auto& AvatarItemId = common::PerPlayer<int32_t>();
inline auto& HeroLevel = common::PerPlayer<int32_t>();
inline auto& MasteryLevel = common::PerPlayer<int32_t>();
inline auto& TotalStars = common::PerPlayer<int32_t>();
inline auto& BattleOpenNewbieTip = common::PerPlayer<bool>();
inline auto& BattleOpenPoisonTip = common::PerPlayer<bool>();

std::vector<int32_t> ParseIntArguments(std::string_view text); // " 1,,2 " is 1 and 2; FormatError for anything else
void SetResultLuaData(const std::string& json);
client::ResultLuaData GetResultLuaData(); // the last one set, or the defaults

} // namespace GameData
} // namespace client
