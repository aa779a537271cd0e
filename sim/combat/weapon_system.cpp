#include "sim/combat/weapon_system.h"

#include "sim/actors/forbidden_system.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/input_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/attack.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/config_utils.h"
#include "sim/tables/weapon_config.h"

namespace sim::WeaponSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    WeaponContainer* Container;
    sim::CombatFsm* CombatFsm;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("WeaponSystem") {
        HandleAdded<WeaponContainer>([](Frame& frame, EntityHandle, WeaponContainer& container) {
            ConfigUtils::InitConfig(frame);
            frame.Allocate(container.Graphs, 8);
            container.AutoReload = true;
        });
        HandleRemoved<WeaponContainer>(
            [](Frame& frame, EntityHandle, WeaponContainer& container) { frame.Free(container.Graphs); });
    }

    void Update(Frame& frame, Filter& filter) override {
        if (FrameExtensions::InEnd(frame)) return;
        WeaponContainer& container = *filter.Container;
        if (filter.CombatFsm->State == CombatState::Death) {
            container.AssistTarget = {};
            return;
        }
        if (container.ReloadTime >= 2) {
            if (!CombatFsmReload::CanReloadBullet(frame, filter.Entity))
                container.ReloadTime = 0;
            else if (--container.ReloadTime == 1)
                WeaponUtils::ReloadBullet(frame, filter.Entity);
        }
        if (container.AttackOffsetAngle > 0) {
            const WeaponInst& weapon = WeaponUtils::Weapon(container);
            if (frame.Number() - container.LastAddAngleTic - weapon.DelayReduceAttackTick >= 1)
                container.AttackOffsetAngle = Max(container.AttackOffsetAngle - weapon.ReduceAttackOffsetAngle, 0);
        }
        WeaponUtils::ReplenishBullet(frame, filter.Entity);
    }
};

} // namespace

bool CheckAttackCommand(Frame& frame, EntityHandle entity) {
    WeaponContainer* container = frame.TryGet<WeaponContainer>(entity);
    Avatar* avatar = frame.TryGet<Avatar>(entity);
    if (!container || !avatar || ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Attack))
        return false;
    const WeaponInst& weapon = WeaponUtils::Weapon(*container);
    if (weapon.BulletNum < weapon.ConsumeBulletNum ||
        WeaponConfig::GetData(weapon.WeaponId).OptType == WeaponOptType::Continuation ||
        FixedNum(frame.Number() - container->LastAttackTick) < weapon.AttackInterval)
        return false;
    const CommandAttack* command = CommandAttack::Check(frame, entity);
    if (!command) return false;
    FixedVector2 direction = command->Direction;
    if (!InputSystem::IsGiven(direction)) direction = TransformUtils::Forward(frame, entity);
    avatar->Act = container->WeaponDirection = direction;
    container->IsClickAttack = true;
    TransformUtils::Rotation(frame, entity, direction);
    return true;
}

void AddAttackOffsetAngle(Frame& frame, EntityHandle entity) {
    WeaponContainer& container = frame.Get<WeaponContainer>(entity);
    const WeaponInst& weapon = WeaponUtils::Weapon(container);
    container.AttackOffsetAngle =
        Min(container.AttackOffsetAngle + weapon.AttackOffsetAngle, weapon.MaxAttackOffsetAngle);
    container.LastAddAngleTic = frame.Number();
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::WeaponSystem
