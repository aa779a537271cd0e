#include "common/errors.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/movement_main_system.h"
#include "sim/combat/combat_fsm_pre_spell.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/combat_signals_utils.h"
#include "sim/combat/damageable_system.h"
#include "sim/combat/neighbours.h"
#include "sim/model/frame.h"

// What combat calls and is not written yet: each gives way to the real one, wherever it stands.
namespace sim {

#define PENDING(Result, Name, ...) \
    __attribute__((weak)) Result Name __VA_ARGS__ { throw common::NotSupportedError(#Name " is not written yet"); }
PENDING(void, AICoreSystem::OnEntityDamaged, (ThreadFrameView, EntityHandle, EntityHandle, const HarmInfo&))
PENDING(bool, AvatarThreadSystem::IsInvisible, (ThreadFrameView, EntityHandle))
PENDING(void, AvatarThreadSystem::OpenManifest, (ThreadFrameView, EntityHandle, int32_t))
PENDING(bool, CombatFsmPreSpell::CheckPreSpell, (ThreadFrameView, EntityHandle))
PENDING(void, CombatFsmUtils::CheckInBattle, (Frame&, EntityHandle, EntityHandle, bool, bool))
PENDING(bool, CombatFsmUtils::IsDeath, (ThreadFrameView, EntityHandle))
PENDING(void, CombatSignalsUtils::OnBulletHit, (Frame&, EntityHandle, EntityHandle))
PENDING(void, DamageableSystem::UpdateNextReplyHealthTick, (ThreadFrameView, EntityHandle))
PENDING(bool, MovementMainSystem::Repel, (Frame&, EntityHandle, FixedVector2, FixedNum, int32_t))
#undef PENDING
__attribute__((weak)) void CombatSignalsUtils::OnSwitchWeapon(Frame&, EntityHandle, int32_t, SwitchWeaponType) {}

} // namespace sim
