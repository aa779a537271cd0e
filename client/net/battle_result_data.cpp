#include "client/net/battle_result_data.h"

#include <algorithm>

#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/net_host.h"
#include "client/tables/battle_asset_config.h"
#include "common/json_record.h"
#include "common/log.h"
#include "lockstep/session/runner.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/birth_config.h"
#include "wire/player_results.h"

namespace client::BattleResultData {

Hook<sim::Frame*()> GetFrameVerified;
Hook<std::string(int32_t)> GetNickName;

void UpdateResult(int32_t endType) {
    sim::Frame* f = GetFrameVerified();
    if (!f) return;
    IsEnd = endType == 0 ? sim::FrameExtensions::InEnd(*f) : endType == 1;
    SurviveTeamCount = f->Global()->SurvivalTeamCount;
    TotalTeamCount = f->Global()->TotalTeamCount;
    TeamRank = 0;
    HeadShotDict.clear();
    std::vector<BattlePlayerResult> players;
    int32_t ownHarm = 0;
    for (auto [entity, avatar] : f->All<sim::Avatar>()) {
        const sim::KdaRecord* record = f->TryGet<sim::KdaRecord>(entity);
        const sim::SquadFlag* squad = f->TryGet<sim::SquadFlag>(entity);
        if (!record || !squad) continue;
        bool isOwn = avatar->UserId == GameData::UserId();
        HeadShotDict[avatar->UserId] = {avatar->HeadIcon, avatar->HeadFrame};
        players.push_back(wire::PlayerResultOf(*f, entity));
        players.back().Name = GetNickName(avatar->UserId);
        if (!isOwn) continue;
        SelfFlag = squad->Flag;
        Rank = record->ResultData.PersonalRank;
        TeamRank = record->ResultData.Rank;
        ownHarm = record->ResultData.TotalHarmVal;
        SelfResult = players.back();
        if (TeamRank != 0) SetLogData(*f, entity);
    }
    GameResult = {IsEnd, BattleMatchData::RoomId, f->Global()->LastUpdateResultTick, std::move(players)};
    if (!IsEnd) return;
    common::SimLog::Info("BattleResultData__UpdateResult__IsEnd:{0}", IsEnd);
    if (lockstep::SessionRunner* runner = lockstep::SessionRunner::Default()) runner->IsEnd = true;
    if (Host().InGame()) BattleLogData::TotalHarm(ownHarm);
}

void SetLogData(sim::Frame& f, lockstep::EntityHandle entity) {
    const sim::KdaRecord& record = *f.TryGet<sim::KdaRecord>(entity);
    auto copy = [&f](const auto& map) {
        std::map<int32_t, int32_t> counts;
        for (auto [weapon, count] : f.Resolve(map)) counts[weapon] = count;
        return counts;
    };
    LogData = {BattleMatchData::RoomId,    GameData::UserId(),        record.CurrData.AbilityUseNum,
               copy(record.WeaponKillMap), copy(record.WeaponHitMap), copy(record.WeaponAttackMap),
               copy(record.WeaponHarmMap), record.Weapon1Id,          record.Weapon2Id};
}
void UpdateLogData(sim::Frame&, lockstep::EntityHandle) {}

template <class Test>
static std::vector<BattlePlayerResult> Select(const Test& test) {
    std::vector<BattlePlayerResult> found;
    std::ranges::copy_if(GameResult.Players, std::back_inserter(found), test);
    return found;
}
std::vector<BattlePlayerResult> GetTeamResults() {
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("GetTeamResults:" + common::ToJson(GameResult.Players));
    return Select([](const BattlePlayerResult& player) { return player.TeamId == SelfFlag; });
}
std::vector<BattlePlayerResult> GetNo1() {
    return Select([](const BattlePlayerResult& player) { return player.TeamRank == 1; });
}

void SyncSettlement(const wire::SettlePlayerPacket& packet) {
    SettlementPacket = packet;
    HasSettlement = packet.UserId != 0;
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("SyncSettlement:" + common::ToJson(packet));
}

float GetBattleScore(const BattlePlayerResult& r, bool openLog) {
    return GetBattleScore(r.TotalHarmVal - r.NpcHarmVal, r.Cure, r.KillNum, r.SurviveTime, r.SelfRank, openLog);
}
float GetBattleScore(int32_t totalHarmVal, int32_t cureVal, int32_t killVal, int32_t survivalTime, int32_t rank,
                     bool openLog) {
    const AssetGameStarData& weights = BattleAssetConfig::Instance().starData;
    auto part = [](float score) { return int32_t(std::max(0.0f, score)); };
    int32_t harm = part(weights.harmFactor * float(totalHarmVal));
    int32_t cure = part(weights.cureFactor * float(cureVal));
    int32_t kill = part(weights.killFactor * float(killVal));
    int32_t survive =
        part(weights.survivalFactor * (float(survivalTime) / weights.survivalTotalTime - weights.survivalCorrectTime));
    auto place = std::ranges::find_if(weights.rankScores, [rank](const auto& each) { return each.rank >= rank; });
    int32_t rankScore = place == weights.rankScores.end() ? 0 : std::max(0, place->score);
    if (openLog) {
        LoggerManager::UInfo("伤害分:", totalHarmVal, harm);
        LoggerManager::UInfo("治疗分:", cureVal, cure);
        LoggerManager::UInfo("击杀分:", killVal, kill);
        LoggerManager::UInfo("生存分:", survivalTime, survive);
        LoggerManager::UInfo("排名分:", rank, rankScore);
    }
    return float(harm + cure + kill + survive + rankScore);
}
float CalcFruitScore(int32_t killNum, int32_t totalHarm, int32_t cure, int32_t sufferHarm, int32_t fruitScore) {
    const FruitScoreData& weights = BattleAssetConfig::Instance().fruitData;
    return weights.killFactor * float(killNum) + weights.harmFactor * float(totalHarm) +
           weights.cureFactor * float(cure) + weights.sufferHarmFactor * float(sufferHarm) +
           weights.fruitScoreFactor * float(fruitScore);
}

} // namespace client::BattleResultData
