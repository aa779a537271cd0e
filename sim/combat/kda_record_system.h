#pragma once
#include "sim/model/core.h"

// Kill records: what each character dealt and took, whom it killed, who gets its own death, and the ranks. An entity
// without a record is passed over.
namespace sim {

struct HarmInfo;

namespace KdaRecordSystem {

constexpr int32_t MaxHarmCount = 10; // harms remembered before old ones make room

void InitKdaRecord(Frame& frame, EntityHandle avatar);

// A harm that was dealt. isWithoutKda: remembered, but not counted.
void AddHarmInfo(Frame& frame, EntityHandle source, EntityHandle target, const HarmInfo& harmInfo, int32_t duration,
                 int32_t key, bool isWithoutKda);
// Whether the target took a harm with that key from that source, and is still safe from the next. Never for key 0.
bool CheckRepetitionHarm(ThreadFrameView frame, EntityHandle target, EntityHandle source, int32_t key);

void SetKiller(Frame& frame, EntityHandle target, const HarmInfo& harmInfo);
void ResetKiller(Frame& frame, EntityHandle entity); // as it gets up again
void UpdateKill(ThreadFrameView frame, EntityHandle target, EntityHandle killer);
// What it held when it died, and how it died: see KdaRecord.DeathType.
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

void UpdateTeamRank(ThreadFrameView frame, EntityHandle entity, int32_t rank, bool isSquadDead);
void GameEnd(Frame& frame); // ranks who is left
// The reward mode. Ranking may end the game, when one player is left in it.
void UpdateRewardScore(ThreadFrameView frame, EntityHandle target, EntityHandle killer);
void UpdateRewardRank(Frame& frame);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace KdaRecordSystem
} // namespace sim
