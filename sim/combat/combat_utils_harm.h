#pragma once
#include "sim/model/core.h"
#include "sim/model/harm.h"
#include "sim/model/harm_source.h"

// All damage and recovery in a battle: created at the source, changed by the modifiers of source and target
// (filter_utils.h), then applied to the target's health, armour and reply health.
namespace sim::CombatUtils {

// Damage of val, changed by the source's modifiers. At least 1.
HarmInfo CreateHarm(Frame& frame, EntityHandle source, int32_t val, HarmSource harmSource, bool isExtra,
                    WeaponHarmType weaponHarmType);
// Applies the source's state-graph variables that change damage.
HarmInfo UpdateHarmInfo(Frame& frame, HarmInfo harmInfo, UseState state);
// Returns the amount taken, 0 if refused. Damage that may arrive several times has a key: the target refuses further
// damage with this key for `duration` ticks.
int32_t ReceiveDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration = 0, int32_t key = 0,
                      bool withoutFilter = false);
// ReceiveDamage without the target's modifiers and checks.
int32_t DealDamage(Frame& frame, EntityHandle target, HarmInfo harmInfo, int32_t duration = 0, int32_t key = 0);

RecoverInfo CreateRecover(ThreadFrameView frame, EntityHandle source, const RecoverInfo& recoverInfo);
// Health above the maximum is added as reply health. Fall health can only be reduced here, everything else only added.
void ReceiveRecover(ThreadFrameView frame, EntityHandle source, EntityHandle entity, RecoverInfo recoverInfo,
                    bool withOutFilter);

} // namespace sim::CombatUtils
