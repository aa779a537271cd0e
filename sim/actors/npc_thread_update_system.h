#pragma once
#include <memory>

#include "sim/model/core.h"

// NPCs: the attackers they remember (threats), their spell objects, and their state as bots and the client query it.
namespace sim {

struct SpellParam;

enum class NpcState : uint8_t { Idle, Patrol, Pursuit, Death, Remove };
ENUM_NAMES(NpcState, Idle, Patrol, Pursuit, Death, Remove)
// How persistently an NPC pursues its target: no, some or full durability left.
enum class DurableState : uint8_t { Min = 1, Middle = 4, Max = 8 };
ENUM_NAMES(DurableState, Min, Middle, Max)

namespace NpcThreadUpdateSystem {

// Both apply only to elite NPCs, and do nothing if the list is full.
void InsertThreat(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker);
void CreateSpellObj(ThreadFrameView frame, EntityHandle entity, int32_t npcId, int32_t spellId,
                    const SpellParam& param);

NpcState GetNpcState(ThreadFrameView frame, EntityHandle entity, bool isShowLog);
DurableState GetDurableState(ThreadFrameView frame, EntityHandle entity);
bool CheckInPursuitRange(ThreadFrameView frame, EntityHandle entity); // of the pursued position

void ConsumeNpcBullet(ThreadFrameView frame, EntityHandle entity, int32_t value);
void ReloadNpcBullet(ThreadFrameView frame, EntityHandle entity);
int32_t GetNpcBulletCount(ThreadFrameView frame, EntityHandle entity);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace NpcThreadUpdateSystem
} // namespace sim
