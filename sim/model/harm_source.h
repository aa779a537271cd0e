#pragma once
#include <cstdint>

#include "common/enum_names.h"

// Kinds of damage and recovery, by source and by target.
namespace sim {

enum class HarmSource : int32_t { Any, Weapon, ShortWeapon, Ability, Buff, Poison, TacticalProp, Base, Npc };
ENUM_NAMES(HarmSource, Any, Weapon, ShortWeapon, Ability, Buff, Poison, TacticalProp, Base, Npc)
enum class WeaponHarmType : int32_t { Default, Melee, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun, SpecialGun };
ENUM_NAMES(WeaponHarmType, Default, Melee, Pistol, ShotGun, SubmachineGun, Rifle, SniperGun, SpecialGun)
enum class RecoverSource : int32_t { Any, Drug, Skill, Buff, Base };
ENUM_NAMES(RecoverSource, Any, Drug, Skill, Buff, Base)
enum class RecoverType : int32_t { Health, Armor, FallHealth, BaseArmor, Vigor, GhostHealth, ReplyHealth };
ENUM_NAMES(RecoverType, Health, Armor, FallHealth, BaseArmor, Vigor, GhostHealth, ReplyHealth)
// Whose modifiers apply to damage or recovery: Create those of the source, Receive those of the target.
enum class UseState : int32_t { Any, Create, Receive };
ENUM_NAMES(UseState, Any, Create, Receive)

} // namespace sim
