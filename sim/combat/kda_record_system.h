#pragma once
#include "sim/model/core.h"

// Kill records (KDA): damage dealt and taken, kills, who is credited with a death, and ranks. Entities without a
// KdaRecord are ignored.
namespace sim {

struct HarmInfo;

namespace KdaRecordSystem {

constexpr int32_t MaxHarmCount = 10; // stored hits; from this count on, a new one replaces an expired one

void InitKdaRecord(Frame& frame, EntityHandle avatar);

// Stores damage that was dealt. isWithoutKda: without counting it in the statistics.
void AddHarmInfo(Frame& frame, EntityHandle source, EntityHandle target, const HarmInfo& harmInfo, int32_t duration,
                 int32_t key, bool isWithoutKda);
// Whether the target took damage with this key from the source, and still refuses further damage with it. False for key
// 0.
bool CheckRepetitionHarm(ThreadFrameView frame, EntityHandle target, EntityHandle source, int32_t key);

void SetKiller(Frame& frame, EntityHandle target, const HarmInfo& harmInfo);
void ResetKiller(Frame& frame, EntityHandle entity); // when the character revives or is rescued
void UpdateKill(ThreadFrameView frame, EntityHandle target, EntityHandle killer);
// Stores the equipment at death, and its cause as in KdaRecord.DeathType.
void UpdateEndDeathData(ThreadFrameView frame, EntityHandle entity, int32_t deathType);

void AddTreatVal(ThreadFrameView frame, EntityHandle entity, int32_t val);
void AddWeaponAttack(ThreadFrameView frame, EntityHandle entity, int32_t weaponId);
void AddWeaponHit(ThreadFrameView frame, EntityHandle entity, int32_t weaponId);
void AddWeaponHarm(ThreadFrameView frame, EntityHandle entity, int32_t weaponId, int32_t val);
void AddWeaponKill(ThreadFrameView frame, EntityHandle entity, int32_t weaponId);
void UpdateKillNpc(ThreadFrameView frame, EntityHandle entity, bool isEliteNpc);
void UpdateTacUse(ThreadFrameView frame, EntityHandle entity);
void UpdatePickCount(ThreadFrameView frame, EntityHandle entity);
void UpdateJumpData(ThreadFrameView frame, EntityHandle entity, int32_t id);

// Sets the character's rank, and with isSquadDead that of its whole squad. The character must have a KdaRecord.
void UpdateTeamRank(ThreadFrameView frame, EntityHandle entity, int32_t rank, bool isSquadDead);
void GameEnd(Frame& frame); // gives the survivors rank 1
// Scores and ranks of the reward mode. UpdateRewardRank ends the match if only one player hasn't left.
void UpdateRewardScore(ThreadFrameView frame, EntityHandle target, EntityHandle killer);
void UpdateRewardRank(Frame& frame);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace KdaRecordSystem
} // namespace sim
