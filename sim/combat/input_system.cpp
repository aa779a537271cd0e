#include "sim/combat/input_system.h"

#include "sim/actors/forbidden_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/commands/load_finish.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::InputSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Trans;
    sim::Movable* Movable;
    CombatFsm* Fsm;
    sim::Avatar* Avatar;
    WeaponContainer* Weapon;
    InputLink* Link;
    sim::AvatarTacticalProp* AvatarTacticalProp;
};

// Direction towards the target while that exists, else the given one.
FixedVector2 Scripted(Frame& frame, const Filter& c, EntityHandle target, FixedVector2 direction) {
    const Pose3D* pose = frame.TryGet<Pose3D>(target);
    return pose ? (pose->Position - c.Trans->Position).XZ().Normalized() : direction;
}

// Whether the character turns towards its aim.
bool FacesAim(Frame& frame, const Filter& c) {
    if (c.Movable->IsOnlyMoveFace) return false;
    if (c.Link->Type != InputType::Ability) return true;
    const AbilityContainer* ability = frame.TryGet<AbilityContainer>(c.Entity);
    return !ability || ability->Id == 0 || AbilityConfig::GetAbilityDataById(ability->Id).PreNeedRotation;
}

FixedVector2 Facing(Frame& frame, const Filter& c, FixedVector2 act, bool isSingle) {
    const WeaponContainer& weapon = *c.Weapon;
    const int32_t now = frame.Number();
    if (now - weapon.LastAttackTick < WeaponConfig::GetLockDirectionTic(isSingle) &&
        weapon.LastAttackDirection != FixedVector2())
        return weapon.LastAttackDirection;
    if (now - weapon.LastAimTick < WeaponConfig::GetLockAimDirectionTick() && weapon.LastAimDirection != FixedVector2())
        return weapon.LastAimDirection;

    const bool aims = IsGiven(act);
    if (c.Fsm->State == CombatState::Attack) return isSingle || !IsGiven(act) ? weapon.WeaponDirection : act;
    if (aims && (c.Fsm->State == CombatState::Aim || FacesAim(frame, c))) return act;
    // After a throw, the character keeps facing its direction for a short time.
    bool threw = now - c.AvatarTacticalProp->LastUseTick2 < TacticalPropConfig::GetShieldTime();
    return IsGiven(c.Movable->Move) && !threw ? c.Movable->Move : TransformUtils::Forward(frame, c.Entity);
}

bool IsSingle(const WeaponInst& weapon) {
    return WeaponConfig::GetData(weapon.WeaponId).OptType == WeaponOptType::Single;
}
bool IsInputIgnored(Frame& frame, const CombatFsm& fsm) {
    return FrameExtensions::InEnd(frame) || fsm.State == CombatState::Death;
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("InputSystem") {}

    void Update(Frame& frame, Filter& c) override {
        InputLink& link = *c.Link;
        if (!frame.IsVerified() || !link.Player.IsValid()) return;
        const Input* input = AvatarEx::GetPLayerInput(frame, c.Entity, &link);
        if (!input) return;

        FixedVector2 move = input->MDirection.Normalized(), act = input->ADirection;
        InputType type = input->Type;
        if (link.TargetMoveTick >= 1) {
            --link.TargetMoveTick;
            move = Scripted(frame, c, link.MoveTarget, link.TargetMoveDirection);
        }
        if (link.TargetAttackTick >= 1) {
            --link.TargetAttackTick;
            act = Scripted(frame, c, link.AttackTarget, link.TargetAttackDirection);
            type = act == FixedVector2() ? InputType::Invalid : InputType::Attack;
        }
        if (IsInputIgnored(frame, *c.Fsm)) move = {};
        c.Movable->Move = move;
        act = Aim(frame, c.Entity, type, act);

        const WeaponInst& weapon = WeaponUtils::Weapon(*c.Weapon);
        const bool isSingle = IsSingle(weapon);
        if (c.Fsm->State == CombatState::Throwing || IsGiven(act)) WeaponUtils::ResetWeaponDirection(*c.Weapon);

        FixedVector2 facing = Facing(frame, c, act, isSingle).Normalized();
        WeaponUtils::UpdateAssist(frame, c.Entity, act);
        if (!frame.Exists(c.Weapon->AssistTarget)) c.Movable->Forward = facing;
        if (!ForbiddenSystem::CheckForbiddenAction(frame, c.Entity, ForbiddenType::Move))
            c.Weapon->MoveOffsetAngle = move == FixedVector2() ? FixedNum() : weapon.MoveOffsetAngle;
        if (!link.isLoad) CommandLoadFinish::Check(frame, c.Entity);
    }
};

} // namespace

FixedVector2 Aim(Frame& frame, EntityHandle entity, InputType type, FixedVector2 direction) {
    const CombatFsm& fsm = frame.Get<CombatFsm>(entity);
    if (IsInputIgnored(frame, fsm) || type == InputType::Invalid || fsm.State == CombatState::Fall) direction = {};
    if (FrameExtensions::InBanInteracting(frame)) {
        type = InputType::Invalid;
        direction = {};
    }
    // An attack without an aim goes in the direction of movement, or else where the character faces.
    if (type == InputType::Attack && !IsGiven(direction) &&
        !IsSingle(WeaponUtils::Weapon(frame.Get<WeaponContainer>(entity)))) {
        const FixedVector2 move = frame.Get<Movable>(entity).Move;
        direction = IsGiven(move) ? move : frame.Get<Pose3D>(entity).Forward().XZ();
    }
    frame.Get<InputLink>(entity).Type = type;
    return frame.Get<Avatar>(entity).Act = direction;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::InputSystem
