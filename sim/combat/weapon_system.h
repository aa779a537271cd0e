#pragma once
#include "sim/model/core.h"

// Updates weapons each tick: reloads that continue in the background, recoil, refilling of clips.
namespace sim::WeaponSystem {

// Accepts the attack command for a single-shot weapon, and turns the character in its direction.
bool CheckAttackCommand(Frame& frame, EntityHandle entity);
void AddAttackOffsetAngle(Frame& frame, EntityHandle entity); // adds the recoil of one shot
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::WeaponSystem
