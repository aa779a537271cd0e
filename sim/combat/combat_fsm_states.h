#pragma once
#include <optional>

#include "sim/combat/combat_fsm_system.h"

// The states of the combat state machine. Each has a handler, Deal, that runs once per tick and returns the next state;
// checks whether it may begin; and functions that enter it. A state that ends calls CombatFsmIdle::CheckAndInIdle,
// which tries the states that may follow.
namespace sim {

struct HarmInfo;
struct WeaponData;
struct WeaponInst;

namespace CombatFsmIdle {
CombatState Deal(Frame& frame, const CombatCharacter& c);
CombatState CheckAndInIdle(Frame& frame, const CombatCharacter& c);
enum class FollowUp { Aim, Attack, Reload, ReloadByCommand, Throwing, Switch, ReplenishBlood };
// Enters the first of the states whose check passes, and returns it; none: no check passes.
std::optional<CombatState> Follow(Frame& frame, const CombatCharacter& c, std::initializer_list<FollowUp> states);
} // namespace CombatFsmIdle

// For single-shot weapons: the stick aims, a command fires.
namespace CombatFsmAim {
bool CheckAim(Frame& frame, const CombatCharacter& c);
CombatState InAim(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmAim

namespace CombatFsmAttack {
bool CheckInAttack(Frame& frame, const CombatCharacter& c);
CombatState InAttack(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
int32_t GetPostRock(const std::vector<int32_t>& harmTicks); // tick of a swing's last hit; 0: none
// One hit of a swing. A swing may have several; the first one consumes the bullets.
void Attack(Frame& frame, const CombatCharacter& c, const WeaponData& weaponData, bool isAttackFirstTick);
bool CreateBullet(Frame& frame, EntityHandle entity, const WeaponData& weaponData, FixedNum range, FixedNum angle,
                  const WeaponInst& weaponInst);
bool OtherAttack(Frame& frame, EntityHandle entity, const WeaponData& weaponData, FixedNum range, FixedNum angle,
                 const WeaponInst& weaponInst);
} // namespace CombatFsmAttack

namespace CombatFsmReload {
bool CanReloadBullet(Frame& frame, EntityHandle entity);
bool CheckAutoReloadBullet(Frame& frame, const CombatCharacter& c);
bool CheckAndReloadBullet(Frame& frame, const CombatCharacter& c, bool checkAuto);
CombatState ChangeToReload(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmReload

namespace ComBatFsmSwitch {
bool CanSwitchWeapon(Frame& frame, EntityHandle entity);
bool CheckAndSwitchWeapon(Frame& frame, const CombatCharacter& c); // stores the slot that the command requests
bool CheckInSwitchWeapon(Frame& frame, const CombatCharacter& c);  // CheckAndSwitchWeapon, but only while drawing one
CombatState ChangeToSwitch(Frame& frame, const CombatCharacter& c);
void SwitchOut(Frame& frame, const CombatCharacter& c);
void SwitchWeapon(Frame& frame, const CombatCharacter& c);
void SwitchIn(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
} // namespace ComBatFsmSwitch

namespace CombatFsmThrowing {
bool CheckInThrowing(Frame& frame, const CombatCharacter& c);
CombatState ToThrowing(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
CombatState LeaveThrowing(Frame& frame, const CombatCharacter& c);
CombatState ToTacState(Frame& frame, const CombatCharacter& c); // uses a tactical prop, unless downed or dead
} // namespace CombatFsmThrowing

// Healing from the healing bottle.
namespace ComBatFsmReplenishBlood {
bool CheckReplenishBlood(Frame& frame, const CombatCharacter& c);
CombatState ToReplenishBlood(Frame& frame, const CombatCharacter& c);
CombatState Deal(Frame& frame, const CombatCharacter& c);
bool ReplenishBlood(Frame& frame, EntityHandle entity); // one step; false: nothing to heal, or the bottle is empty
bool CheckOutReplenishBlood(Frame& frame, const CombatCharacter& c);
bool ReplenishBloodEnd(Frame& frame, EntityHandle entity);
} // namespace ComBatFsmReplenishBlood

namespace CombatFsmSpell {
CombatState Deal(Frame& frame, const CombatCharacter& c);
CombatState ToSpellState(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmSpell

namespace CombatFsmPreSpell {
CombatState Deal(Frame& frame, const CombatCharacter& c);
CombatState ToPreSpellState(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmPreSpell

// Downed characters, who can be rescued.
namespace CombatFsmFall {
enum class Rescue { None, Running, Done };
CombatState Deal(Frame& frame, const CombatCharacter& c);
Rescue BeTreated(Frame& frame, const CombatCharacter& c);
void FallHealth(Frame& frame, const CombatCharacter& c); // loses fall health over time
void CheckBeTreated(Frame& frame, const CombatCharacter& c);
void FallToIdle(Frame& frame, EntityHandle entity);
bool IsEnd(Frame& frame); // after a death: whether at most one squad is still unranked
} // namespace CombatFsmFall

namespace CombatFsmDeath {
CombatState Deal(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmDeath

namespace CombatFsmGhost {
CombatState Deal(Frame& frame, const CombatCharacter& c);
} // namespace CombatFsmGhost

namespace CombatFsmPick {
CombatState Deal(Frame& frame, const CombatCharacter& c); // always throws: picking up runs outside the state machine
} // namespace CombatFsmPick

} // namespace sim
