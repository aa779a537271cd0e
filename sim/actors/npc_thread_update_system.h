#pragma once
#include <memory>

#include "sim/model/core.h"

// What NPCs know of their attackers, their spells under way, and their state as bots and views ask for it.
namespace sim {

struct SpellParam;

enum class NpcState : uint8_t { Idle, Patrol, Pursuit, Death, Remove };
ENUM_NAMES(NpcState, Idle, Patrol, Pursuit, Death, Remove)
// How set it is on its target.
enum class DurableState : uint8_t { Min = 1, Middle = 4, Max = 8 };
ENUM_NAMES(DurableState, Min, Middle, Max)

namespace NpcThreadUpdateSystem {

// Both do nothing but for elite NPCs with room for one more.
void InsertThreat(ThreadFrameView frame, EntityHandle entity, EntityHandle attacker);
void CreateSpellObj(ThreadFrameView frame, EntityHandle entity, int32_t npcId, int32_t spellId,
                    const SpellParam& param);

NpcState GetNpcState(ThreadFrameView frame, EntityHandle entity, bool isShowLog);
DurableState GetDurableState(ThreadFrameView frame, EntityHandle entity);
bool CheckInPursuitRange(ThreadFrameView frame, EntityHandle entity); // of the place it is after

void ConsumeNpcBullet(ThreadFrameView frame, EntityHandle entity, int32_t value);
void ReloadNpcBullet(ThreadFrameView frame, EntityHandle entity);
int32_t GetNpcBulletCount(ThreadFrameView frame, EntityHandle entity);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace NpcThreadUpdateSystem
} // namespace sim
