#pragma once
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

// Statistics of a character: kills, deaths and damage.
struct KdaHarmInfo {
    int32_t Duration = 0; // ticks in which damage with the same Key counts only once
    int32_t Key = 0;      // 0: no limit on repeated damage
    int32_t Tic = 0;
    EntityHandle Source;
    HarmInfo Harm;
    RECORD(KdaHarmInfo, 631, Duration, Key, Tic, Source, Harm)
};

// Result statistics of one player. Weapon1 to Weapon7 correspond to WeaponHarmType 1 to 7.
struct KdaRecordData {
    int32_t AbilityHarmVal = 0;
    int32_t AbilityKillNum = 0;
    int32_t AbilityUseNum = 0;
    int32_t AvatarId = 0;
    int32_t BearVal = 0; // total damage taken
    int32_t EliteNpcKillCount = 0;
    int32_t KillNum = 0;
    int32_t NpcHarmVal = 0;
    int32_t NpcKillCount = 0; // without elite NPCs
    int32_t PersonalRank = 0;
    int32_t PickCount = 0;
    int32_t Rank = 0;       // rank of the squad
    int32_t RewardRank = 0; // starts at 0
    int32_t RewardScore = 0;
    int32_t SurvivalTime = 0; // ticks from the start of the fight to the death; in the reward and versus modes, to now
    int32_t TacHarmVal = 0;   // damage dealt by tactical props
    int32_t TacKillNum = 0;
    int32_t TacUseNum = 0;
    int32_t TotalHarmVal = 0;
    int32_t TreatVal = 0; // healing done
    int32_t VersusScore = 0;
    int32_t Weapon1HarmVal = 0;
    int32_t Weapon1KillVal = 0;
    int32_t Weapon2HarmVal = 0;
    int32_t Weapon2KillVal = 0;
    int32_t Weapon3HarmVal = 0;
    int32_t Weapon3KillVal = 0;
    int32_t Weapon4HarmVal = 0;
    int32_t Weapon4KillVal = 0;
    int32_t Weapon5HarmVal = 0;
    int32_t Weapon5KillVal = 0;
    int32_t Weapon6HarmVal = 0;
    int32_t Weapon6KillVal = 0;
    int32_t Weapon7HarmVal = 0;
    int32_t Weapon7KillVal = 0;
    Bool32 IsBot; // controlled by the GOAP planner
    Bool32 IsBountyTarget;
    int64_t UserId = 0;
    RECORD(KdaRecordData, 643, AbilityHarmVal, AbilityKillNum, AbilityUseNum, AvatarId, BearVal, EliteNpcKillCount,
           KillNum, NpcHarmVal, NpcKillCount, PersonalRank, PickCount, Rank, RewardRank, RewardScore, SurvivalTime,
           TacHarmVal, TacKillNum, TacUseNum, TotalHarmVal, TreatVal, VersusScore, Weapon1HarmVal, Weapon1KillVal,
           Weapon2HarmVal, Weapon2KillVal, Weapon3HarmVal, Weapon3KillVal, Weapon4HarmVal, Weapon4KillVal,
           Weapon5HarmVal, Weapon5KillVal, Weapon6HarmVal, Weapon6KillVal, Weapon7HarmVal, Weapon7KillVal, IsBot,
           IsBountyTarget, UserId)
};

struct KdaRecord {
    int32_t DeadTic = 0; // tick of death; 0: alive
    // -1: left the match, 1: poison circle, 2: NPC, else the killer's AvatarId, negative for a bot
    int32_t DeathType = 0;
    int32_t JumpEndId = 0;
    int32_t JumpTotalNum = 0;
    int32_t MarkKillerTick = 0; // tick at which an avatar was last recorded as Killer; 0: never
    int32_t TacId = 0;          // TacId, Weapon1Id and Weapon2Id: tactical prop and weapons held at death
    int32_t Weapon1Id = 0;
    int32_t Weapon2Id = 0;
    int32_t killNum = 0; // kills since the last revival
    int32_t lastKillTick = 0;
    FrameListRef<KdaHarmInfo> HarmList;                   // recent damage taken
    FrameDictionaryRef<int32_t, int32_t> WeaponAttackMap; // the Weapon...Map fields are keyed by weapon id
    FrameDictionaryRef<int32_t, int32_t> WeaponHarmMap;
    FrameDictionaryRef<int32_t, int32_t> WeaponHitMap;
    FrameDictionaryRef<int32_t, int32_t> WeaponKillMap;
    EntityHandle Killer;
    HarmInfo KillHarm; // damage that killed; its source selects the kill counter of the killer
    KdaRecordData CurrData;
    KdaRecordData ResultData; // snapshot of CurrData for the match result
    RECORD(KdaRecord, 647, DeadTic, DeathType, JumpEndId, JumpTotalNum, MarkKillerTick, TacId, Weapon1Id, Weapon2Id,
           killNum, lastKillTick, HarmList, WeaponAttackMap, WeaponHarmMap, WeaponHitMap, WeaponKillMap, Killer,
           KillHarm, CurrData, ResultData)
};

} // namespace sim
