#pragma once
#include <map>
#include <string>
#include <vector>

#include "client/framework/hook.h"
#include "common/lifetimes.h"
#include "common/record.h"
#include "lockstep/frame/handles.h"
#include "wire/match_packets.h"

namespace sim {
class Frame;
}

namespace client {

using wire::BattlePlayerResult;

struct HeadShotData { // a player's avatar picture and its frame
    int32_t IconId = 0;
    int32_t FrameId = 0;
};
// Statistics of a battle for the local player, sent to the backend once.
struct LogGameData {
    std::string roomId;
    int32_t userId = 0;
    int32_t skillCastCount = 0;
    std::map<int32_t, int32_t> weaponKillMap, weaponHitMap, weaponAttackMap, weaponHramMap; // by weapon id
    int32_t mainHandWeaponId = 0, offHandWeaponId = 0;
    RECORD(LogGameData, 0, roomId, userId, skillCastCount, weaponKillMap, weaponHitMap, weaponAttackMap, weaponHramMap,
           mainHandWeaponId, offHandWeaponId)
};

// The client's copy of the battle's result, and the rewards that the server gave for it.
namespace BattleResultData {

inline auto& SelfFlag = common::PerPlayer<int32_t>(); // the local player's team
inline auto& IsEnd = common::PerBattle<bool>();
inline auto& TeamRank = common::PerBattle<int32_t>(); // of the local player's team; 0: not ranked yet
inline auto& Rank = common::PerBattle<int32_t>();     // the local player's
inline auto& SurviveTeamCount = common::PerBattle<int32_t>();
inline auto& TotalTeamCount = common::PerBattle<int32_t>();
inline auto& GameResult = common::PerPlayer<wire::BattleResult>();                      // as sent to the match server
inline std::vector<BattlePlayerResult>& TempPlayerList() { return GameResult.Players; } // of the last UpdateResult
inline auto& SelfResult = common::PerPlayer<BattlePlayerResult>();
inline auto& HeadShotDict = common::PerPlayer<std::map<int32_t, HeadShotData>>(); // by user id
inline auto& LogData = common::PerPlayer<LogGameData>();
inline auto& SettlementPacket = common::PerPlayer<wire::SettlePlayerPacket>();
inline auto& HasSettlement = common::PerBattle<bool>();

// Hooks for the verified frame and for players' names as displayed.
extern Hook<sim::Frame*()> GetFrameVerified;
extern Hook<std::string(int32_t userId)> GetNickName;

// endType 0: the frame decides whether the battle has ended; 1: it has; 2: it hasn't
void UpdateResult(int32_t endType);
void SetLogData(sim::Frame& f, lockstep::EntityHandle entity);
void UpdateLogData(sim::Frame& f, lockstep::EntityHandle entity); // does nothing
std::vector<BattlePlayerResult> GetTeamResults();
std::vector<BattlePlayerResult> GetNo1();
void SyncSettlement(const wire::SettlePlayerPacket& packet);
float GetBattleScore(const BattlePlayerResult& result, bool openLog);
float GetBattleScore(int32_t totalHarmVal, int32_t cureVal, int32_t killVal, int32_t survivalTime, int32_t rank,
                     bool openLog);
float CalcFruitScore(int32_t killNum, int32_t totalHarm, int32_t cure, int32_t sufferHarm, int32_t fruitScore);

} // namespace BattleResultData
} // namespace client
