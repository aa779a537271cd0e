#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"
#include "sim/model/harm_source.h"

// Every loss and gain of health, armour and reply health in a battle goes this way: made at the giver, changed by the
// modifiers of both sides, taken by the receiver. Modifiers: filter_utils.h.
namespace sim::CombatUtils {

// val is what is asked for; the result's is at least 1.
HarmInfo CreateHarm(Frame& frame, EntityHandle source, int32_t val, HarmSource harmSource, bool isExtra,
                    WeaponHarmType weaponHarmType);
// What the source's state graphs add to it by their variables.
HarmInfo UpdateHarmInfo(Frame& frame, HarmInfo harmInfo, UseState state);
// Returns the amount taken, 0 when refused. A harm that may arrive several times has a key: the target refuses it again
// for `duration` ticks.
int32_t ReceiveDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration = 0, int32_t key = 0,
                      bool withoutFilter = false);
// The same without the target's modifiers and checks.
int32_t DealDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration = 0, int32_t key = 0);

RecoverInfo CreateRecover(ThreadFrameView frame, EntityHandle source, const RecoverInfo& recoverInfo);
// Health that doesn't fit goes on as reply health. Fall health is only ever taken, the rest only given.
void ReceiveRecover(ThreadFrameView frame, EntityHandle source, EntityHandle entity, RecoverInfo recoverInfo,
                    bool withOutFilter);

} // namespace sim::CombatUtils
