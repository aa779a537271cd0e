#pragma once
#include "sim/model/core.h"

// Upkeep of the weapons: reloads that run in the background, recoil, refilling clips.
namespace sim::WeaponSystem {

// Takes the attack command of a single-shot weapon and turns the character to it.
bool CheckAttackCommand(Frame& frame, EntityHandle entity);
void AddAttackOffsetAngle(Frame& frame, EntityHandle entity); // recoil of one shot
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::WeaponSystem
