#pragma once
#include "sim/model/core.h"

// A character's ability, its cooldown, its charges (layers) and its range. Functions do nothing for an entity without
// an AbilityContainer.
namespace sim {

struct AbilityContainer;

namespace AbilityUtils {

// Replaces the ability, once a running cast has ended. enterCd: starts in full cooldown. withFilter: the avatar's
// modifiers apply to it.
void ChangeAbility(Frame& frame, EntityHandle entity, int32_t abilityId, bool enterCd, bool withFilter);

int32_t GetCd(int32_t maxLayer, int32_t cd);                      // ticks from one cast to the next
int32_t GetAbilityCd(ThreadFrameView frame, EntityHandle entity); // GetCd of the entity's ability
void SignSpellStartTick(Frame& frame, EntityHandle entity);
void SignSpellStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val); // starts the cooldown in val ticks
void ChangeStartCoolDownTick(Frame& frame, EntityHandle entity, int32_t val);    // shortens the cooldown by val ticks

void ChangeLayerTick(Frame& frame, EntityHandle entity, int32_t val); // recharges the next layer val ticks earlier
// Adds or removes layers, unless the result would be out of range. isModifyTick: restarts the recharge time.
void ModifyLayer(ThreadFrameView frame, EntityHandle entity, AbilityContainer& container, int32_t layer,
                 bool isModifyTick);
void SetLayer(Frame& frame, EntityHandle entity, AbilityContainer& container, int32_t layer, bool isModifyTick);

void UpdateCurrRange(Frame& frame, EntityHandle entity, int32_t tick); // sets the range for this many ticks of aiming
FixedNum CurrRange(ThreadFrameView frame, EntityHandle entity);

} // namespace AbilityUtils
} // namespace sim
