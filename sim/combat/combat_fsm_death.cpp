#include "sim/combat/combat_fsm_death.h"

#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/commands/cached_command.h"
#include "sim/commands/rebirth.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_flag_system.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/weapon.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"

// Combat states Death and Ghost.
namespace sim {
namespace CombatFsmDeath {

static constexpr int32_t LongDeadTicks = 300; // after which state graphs ignore a dead character

void RefillExtraWeapons(WeaponContainer& weapons) {
    weapons.First.ReloadBullet();
    weapons.Second.ReloadBullet();
}

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    ProfilerScope scope("CombatFsmDeathState Deal");
    c.Weapon->ReloadTime = 0;
    const KdaRecord& record = frame.Get<KdaRecord>(c.Entity);
    if (BirthConfig::RebirthType1 != RebirthType::None && !c.Link->IsLeave && !FrameExtensions::InEnd(frame) &&
        frame.Number() - record.DeadTic >= BirthConfig::RebirthInterval1)
        CommandRebirth::RandomRebirth(frame, c.Entity);
    if (BirthConfig::GameModel1 == GameModel::Reward && ComBatFsmSwitch::CheckAndSwitchWeapon(frame, c)) {
        ComBatFsmSwitch::SwitchWeapon(frame, c);
        RefillExtraWeapons(*c.Weapon);
    }
    if (c.Fsm->BattleTick > 0) {
        c.Fsm->BattleTick = 0;
        CombatFsmUtils::ChangeInBattle(frame, c.Entity, false);
    }
    if ((c.HasCommand && CommandRebirth::Check(frame, c.Entity)) ||
        c.Damageable->Health + c.Damageable->ReplyHealth >= 1) {
        SquadFlagSystem::UpdateSurvivalTeamCount(frame);
        c.Fsm->Duration = 0;
        return CombatState::Idle;
    }
    if (!c.Fsm->IsDeath && frame.Number() - record.DeadTic > LongDeadTicks) c.Fsm->IsDeath = true;
    return CombatState::Death;
}

void DeathToIdle(Frame& frame, EntityHandle entity) {
    KdaRecordSystem::ResetKiller(frame, entity);
    SimpleFrameUtils::ClearPoses(frame, entity);
    CombatFsm& fsm = frame.Get<CombatFsm>(entity);
    fsm.Duration = 0;
    fsm.IsDeath = false;
    InitCachedCommands(entity);
}

} // namespace CombatFsmDeath

namespace CombatFsmGhost {

CombatState Deal(Frame& frame, const CombatCharacter& c) {
    if (c.Avatar->GhostHealth < 1 || c.Link->IsLeave) return CombatState::Fall;
    if (!c.Fsm->GhostToIdle) return CombatState::Ghost;
    c.Fsm->GhostToIdle = false;
    const AvatarData& data = AvatarConfig::GetAvatarData(c.Avatar->AvatarId);
    ++c.Avatar->ReviveTime;
    c.Avatar->FallHealth = data.FallHealth;
    c.Avatar->GhostHealth = data.GhostHealth;
    CombatFsmFall::FallToIdle(frame, c.Entity);
    return CombatState::Idle;
}

} // namespace CombatFsmGhost
} // namespace sim
