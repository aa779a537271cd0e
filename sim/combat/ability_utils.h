#pragma once
#include "sim/model/core.h"

// A character's ability: which it is, its cooldown, its charges ("layers") and its range. Without an AbilityContainer
// nothing happens.
namespace sim {

struct AbilityContainer;

namespace AbilityUtils {

// Waits for the end of a running cast. enterCd: starts in full cooldown. withFilter: the avatar's modifiers apply to
// it.
void ChangeAbility(Frame& frame, EntityHandle entity, int32_t abilityId, bool enterCd, bool withFilter);

int32_t GetCd(int32_t maxLayer, int32_t cd);                      // ticks that a cast blocks the next one
int32_t GetAbilityCd(ThreadFrameView frame, EntityHandle entity); // the same for the entity's ability
void SignSpellStartTick(Frame& frame, EntityHandle entity);
void SignSpellStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val); // begins val ticks from now
void ChangeStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val);    // val ticks less to wait

void ChangeLayerTick(Frame& frame, EntityHandle entity, int32_t val); // the next layer comes val ticks earlier
// All or nothing. isModifyTick: the next layer's time begins anew.
void ModifyLayer(ThreadFrameView frame, EntityHandle entity, AbilityContainer& container, int32_t layer,
                 bool isModifyTick);
void SetLayer(Frame& frame, EntityHandle entity, AbilityContainer& container, int32_t layer, bool isModifyTick);

void UpdateCurrRange(Frame& frame, EntityHandle entity, int32_t tick); // after that many ticks of aiming
FixedNum CurrRange(ThreadFrameView frame, EntityHandle entity);

} // namespace AbilityUtils
} // namespace sim
