#include "sim/combat/kda_record_system.h"

#include <algorithm>

#include "sim/combat/combat_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/model/reward.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/config_utils.h"
#include "sim/tables/reward_game_config.h"

namespace sim::KdaRecordSystem {
namespace {

using WeaponMap = FrameDictionaryRef<int32_t, int32_t>;
constexpr WeaponMap KdaRecord::* WeaponMaps[] = {&KdaRecord::WeaponAttackMap, &KdaRecord::WeaponHarmMap,
                                                 &KdaRecord::WeaponHitMap, &KdaRecord::WeaponKillMap};

using Counter = int32_t KdaRecordData::*;
// Counters of damage and kills for each class of weapon, indexed by WeaponHarmType.
constexpr Counter HarmByWeapon[] = {nullptr,
                                    &KdaRecordData::Weapon1HarmVal,
                                    &KdaRecordData::Weapon2HarmVal,
                                    &KdaRecordData::Weapon3HarmVal,
                                    &KdaRecordData::Weapon4HarmVal,
                                    &KdaRecordData::Weapon5HarmVal,
                                    &KdaRecordData::Weapon6HarmVal,
                                    &KdaRecordData::Weapon7HarmVal};
constexpr Counter KillsByWeapon[] = {nullptr,
                                     &KdaRecordData::Weapon1KillVal,
                                     &KdaRecordData::Weapon2KillVal,
                                     &KdaRecordData::Weapon3KillVal,
                                     &KdaRecordData::Weapon4KillVal,
                                     &KdaRecordData::Weapon5KillVal,
                                     &KdaRecordData::Weapon6KillVal,
                                     &KdaRecordData::Weapon7KillVal};

void Count(KdaRecordData& data, const Counter (&counters)[8], WeaponHarmType type, int32_t val) {
    if (type > WeaponHarmType::Default && type <= WeaponHarmType::SpecialGun) data.*counters[int32_t(type)] += val;
}

void AddToMap(ThreadFrameView frame, EntityHandle entity, WeaponMap KdaRecord::* map, int32_t weaponId, int32_t val) {
    KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    if (!record || weaponId == 0) return;
    FrameDictionary<int32_t, int32_t> counts = frame->Resolve(record->*map);
    if (int32_t* count = counts.TryGet(weaponId))
        *count += val;
    else
        counts.Add(weaponId, val);
}

bool IsPlannerBot(ThreadFrameView frame, EntityHandle entity) {
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    return agent && agent->AIType == AvatarAIType::GOAP;
}
bool HasLeft(ThreadFrameView frame, EntityHandle entity) {
    const InputLink* link = frame->TryGet<InputLink>(entity);
    return link && link->IsLeave;
}

int32_t DeathTypeBy(ThreadFrameView frame, EntityHandle killer) {
    if (frame->Has<PoisonCircle>(killer)) return 1;
    if (frame->Has<Npc>(killer)) return 2;
    const Avatar* avatar = frame->TryGet<Avatar>(killer);
    if (!avatar) return 0;
    return IsPlannerBot(frame, killer) ? -avatar->AvatarId : avatar->AvatarId;
}

template <class Fn>
void ForEachOfSquad(ThreadFrameView frame, int32_t flag, const Fn& fn) {
    for (auto [entity, avatar] : frame->All<Avatar>())
        if (SquadUtils::Flag(frame, entity) == flag)
            if (KdaRecord* record = frame->TryGet<KdaRecord>(entity)) fn(*record);
}

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("KdaRecordSystem") {
        HandleAdded<KdaRecord>([](Frame& frame, EntityHandle, KdaRecord& record) {
            ConfigUtils::InitConfig(frame);
            frame.Allocate(record.HarmList, 8);
            for (auto map : WeaponMaps) frame.Allocate(record.*map, 8);
        });
        HandleRemoved<KdaRecord>([](Frame& frame, EntityHandle, KdaRecord& record) {
            frame.Free(record.HarmList);
            for (auto map : WeaponMaps) frame.Free(record.*map);
        });
    }
};

} // namespace

void InitKdaRecord(Frame& frame, EntityHandle entity) {
    KdaRecord* record = frame.TryGet<KdaRecord>(entity);
    const Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!record || !avatar) return;
    if (frame.Has<AIAgent>(entity)) record->CurrData.IsBot = IsPlannerBot(frame, entity);
    record->CurrData.AvatarId = avatar->AvatarId;
    record->CurrData.UserId = avatar->UserId;
    record->ResultData = record->CurrData;
}

void AddHarmInfo(Frame& frame, EntityHandle source, EntityHandle target, const HarmInfo& harmInfo, int32_t duration,
                 int32_t key, bool isWithoutKda) {
    if (!isWithoutKda) CombatUtils::HarmLog(frame, source, target, harmInfo.Source, harmInfo.Val);
    int32_t now = frame.Number();
    if (KdaRecord* record = frame.TryGet<KdaRecord>(target)) {
        if (!isWithoutKda) record->CurrData.BearVal += harmInfo.Val;
        FrameList<KdaHarmInfo> harms = frame.Resolve(record->HarmList);
        if (harms.Count() >= MaxHarmCount)
            for (int i = 0; i < harms.Count(); ++i)
                if (harms[i].Tic + harms[i].Duration < now) {
                    harms.RemoveAt(i);
                    break;
                }
        harms.Add({duration, key, now, source, harmInfo});
    }

    KdaRecord* record = frame.TryGet<KdaRecord>(source);
    if (!record || isWithoutKda) return;
    KdaRecordData& data = record->CurrData;
    data.TotalHarmVal += harmInfo.Val;
    if (harmInfo.Source == HarmSource::Weapon) {
        AddWeaponHarm(frame, source, WeaponUtils::Weapon(frame, source).BaseWeaponId, harmInfo.Val);
        Count(data, HarmByWeapon, harmInfo.WeaponHarmType, harmInfo.Val);
    } else if (harmInfo.Source == HarmSource::TacticalProp) {
        data.TacHarmVal += harmInfo.Val;
    } else if (harmInfo.Source == HarmSource::Ability) {
        data.AbilityHarmVal += harmInfo.Val;
    }
    if (frame.Has<Npc>(target)) data.NpcHarmVal += harmInfo.Val;
}

bool CheckRepetitionHarm(ThreadFrameView frame, EntityHandle target, EntityHandle source, int32_t key) {
    if (key == 0) return false;
    const KdaRecord* record = frame->TryGet<KdaRecord>(target);
    if (!record) return false;
    for (const KdaHarmInfo& harm : frame->Resolve(record->HarmList))
        if (harm.Key == key && harm.Source == source && frame->Number() - harm.Tic < harm.Duration) return true;
    return false;
}

void SetKiller(Frame& frame, EntityHandle target, const HarmInfo& harmInfo) {
    KdaRecord* record = frame.TryGet<KdaRecord>(target);
    if (!record) return;
    record->Killer = harmInfo.SourceEntity;
    record->KillHarm = harmInfo;
    record->MarkKillerTick = frame.Has<Avatar>(harmInfo.SourceEntity) ? frame.Number() : 0;
}

void ResetKiller(Frame& frame, EntityHandle entity) {
    KdaRecord* record = frame.TryGet<KdaRecord>(entity);
    if (!record) return;
    record->MarkKillerTick = record->DeadTic = record->killNum = 0;
    record->Killer = {};
    record->KillHarm = {};
}

void UpdateKill(ThreadFrameView frame, EntityHandle target, EntityHandle killer) {
    const KdaRecord* victim = frame->TryGet<KdaRecord>(target);
    if (!victim || !killer) return;
    UpdateEndDeathData(frame, target, DeathTypeBy(frame, killer));
    KdaRecord* record = frame->TryGet<KdaRecord>(killer);
    if (!record) return;
    KdaRecordData& data = record->CurrData;
    ++data.KillNum;
    ++record->killNum;
    record->lastKillTick = frame->Number();

    const HarmInfo& harm = victim->KillHarm;
    if (harm.Source == HarmSource::Weapon || harm.Source == HarmSource::ShortWeapon)
        AddWeaponKill(frame, killer, WeaponUtils::Weapon(frame, killer).WeaponId);
    if (harm.Source == HarmSource::Weapon) Count(data, KillsByWeapon, harm.WeaponHarmType, 1);
    if (harm.Source == HarmSource::TacticalProp) ++data.TacKillNum;
    if (harm.Source == HarmSource::Ability) ++data.AbilityKillNum;
}

void UpdateEndDeathData(ThreadFrameView frame, EntityHandle entity, int32_t deathType) {
    KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    const WeaponContainer* weapons = frame->TryGet<WeaponContainer>(entity);
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!record || !weapons || !knapsack || !frame->Has<InputLink>(entity)) return;
    record->Weapon1Id = weapons->First.WeaponId;
    record->Weapon2Id = weapons->Second.WeaponId;
    record->DeathType = HasLeft(frame, entity) ? -1 : deathType;
    record->TacId = knapsack->TacId;
}

void AddTreatVal(ThreadFrameView frame, EntityHandle entity, int32_t val) {
    KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    if (!record) return;
    record->CurrData.TreatVal += val;
    CombatUtils::RecoverLog(*frame, entity, val);
}

void AddWeaponAttack(ThreadFrameView frame, EntityHandle entity, int32_t weaponId) {
    AddToMap(frame, entity, &KdaRecord::WeaponAttackMap, weaponId, 1);
}
void AddWeaponHit(ThreadFrameView frame, EntityHandle entity, int32_t weaponId) {
    AddToMap(frame, entity, &KdaRecord::WeaponHitMap, weaponId, 1);
}
void AddWeaponHarm(ThreadFrameView frame, EntityHandle entity, int32_t weaponId, int32_t val) {
    AddToMap(frame, entity, &KdaRecord::WeaponHarmMap, weaponId, val);
}
void AddWeaponKill(ThreadFrameView frame, EntityHandle entity, int32_t weaponId) {
    AddToMap(frame, entity, &KdaRecord::WeaponKillMap, weaponId, 1);
}

void UpdateKillNpc(ThreadFrameView frame, EntityHandle entity, bool isEliteNpc) {
    KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    if (!record) return;
    ++(isEliteNpc ? record->CurrData.EliteNpcKillCount : record->CurrData.NpcKillCount);
    EntityCommandBufferSystem::PushEvent<EventOnKillNpc>(frame, entity, Bool32(isEliteNpc));
}
void UpdateTacUse(ThreadFrameView frame, EntityHandle entity) {
    if (KdaRecord* record = frame->TryGet<KdaRecord>(entity)) ++record->CurrData.TacUseNum;
}
void UpdatePickCount(ThreadFrameView frame, EntityHandle entity) {
    if (KdaRecord* record = frame->TryGet<KdaRecord>(entity)) ++record->CurrData.PickCount;
}
void UpdateJumpData(ThreadFrameView frame, EntityHandle entity, int32_t id) {
    KdaRecord* record = frame->TryGet<KdaRecord>(entity);
    if (!record) return;
    record->JumpEndId = id;
    ++record->JumpTotalNum;
}

void UpdateTeamRank(ThreadFrameView frame, EntityHandle entity, int32_t rank, bool isSquadDead) {
    frame->Get<KdaRecord>(entity).CurrData.PersonalRank = rank;
    if (isSquadDead)
        ForEachOfSquad(frame, SquadUtils::Flag(frame, entity), [&](KdaRecord& r) { r.CurrData.Rank = rank; });
}

void GameEnd(Frame& frame) {
    EntityHandle last;
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        KdaRecord* record = frame.TryGet<KdaRecord>(entity);
        if (!record || record->DeadTic != 0) continue;
        record->CurrData.PersonalRank = 1;
        record->DeadTic = frame.Number();
        last = entity;
    }
    if (last) ForEachOfSquad(frame, SquadUtils::Flag(frame, last), [](KdaRecord& r) { r.CurrData.Rank = 1; });
}

void UpdateRewardScore(ThreadFrameView frame, EntityHandle target, EntityHandle killer) {
    KdaRecord* record = frame->TryGet<KdaRecord>(killer);
    KdaRecord* victim = frame->TryGet<KdaRecord>(target);
    const RewardInfo* info = frame->TryGet<RewardInfo>(frame->Global()->PoisonCircleEntity);
    if (!record || !victim || !info) return;

    int32_t gap = info->FirstScore - record->CurrData.RewardScore, catchUp = 0;
    for (const RewardScore& step : *RewardGameConfig::RewardGameScore) {
        if (step.DeltaScore > gap) break;
        catchUp = step.Score;
    }
    int32_t base = victim->CurrData.IsBountyTarget ? RewardGameConfig::BountyScoreCfg : 1;
    victim->CurrData.IsBountyTarget = false;
    record->CurrData.RewardScore += std::max(catchUp, base);
    if (HasLeft(frame, target)) victim->CurrData.RewardScore = 0;
}

void UpdateRewardRank(Frame& frame) {
    struct Player {
        KdaRecord* Record;
        bool HasLeft;
        int Place; // decides ties, so that every peer computes the same ranks
    };
    PooledList<Player> players;
    for (auto [entity, avatar] : frame.All<Avatar>())
        if (KdaRecord* record = frame.TryGet<KdaRecord>(entity))
            players.push_back({record, HasLeft(frame, entity), int(players.size())});
    std::sort(players.begin(), players.end(), [](const Player& a, const Player& b) {
        if (a.HasLeft != b.HasLeft) return b.HasLeft;
        int32_t scoreA = a.Record->CurrData.RewardScore, scoreB = b.Record->CurrData.RewardScore;
        if (!a.HasLeft && scoreA != scoreB) return scoreA > scoreB;
        if (!a.HasLeft && a.Record->lastKillTick != b.Record->lastKillTick)
            return a.Record->lastKillTick < b.Record->lastKillTick;
        return a.Place < b.Place;
    });

    for (size_t i = 0; i < players.size(); ++i) players[i].Record->CurrData.RewardRank = int32_t(i);
    if (RewardInfo* info = frame.TryGet<RewardInfo>(frame.Global()->PoisonCircleEntity)) {
        auto scoreOf = [&](size_t rank) {
            return rank < players.size() ? players[rank].Record->CurrData.RewardScore : 0;
        };
        info->FirstScore = scoreOf(0);
        info->SecondScore = scoreOf(1);
    }
    if (std::count_if(players.begin(), players.end(), [](const Player& p) { return !p.HasLeft; }) == 1) frame.GameEnd();
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::KdaRecordSystem
