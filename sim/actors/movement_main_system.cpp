#include "sim/actors/movement_main_system.h"

#include "sim/actors/avatar_controller_utils.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/repel_bans.h"
#include "sim/combat/combat_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/entity_state.h"
#include "sim/model/movable.h"
#include "sim/model/systems.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/prototype_config.h"

namespace sim::MovementMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::Movable* Movable;
    Pose3D* Trans;
};

// Pulls along the character tied to this entity by a rope, if the entity moves away and the rope is taut.
void DragRope(Frame& frame, const Filter& f) {
    const Movable& m = *f.Movable;
    Pose3D* pose = frame.TryGet<Pose3D>(m.RopeControlledPlayer);
    Movable* movable = frame.TryGet<Movable>(m.RopeControlledPlayer);
    if (!pose || !movable) return;
    const FixedVector3 rope = pose->Position - (f.Trans->Position - m.LastMove);
    if (Dot(m.LastMove, rope) > 0 || rope.Length() <= m.MinControlDistance) return;
    constexpr FixedNum Hard = 100000;
    const FixedVector3 pull = -rope.Normalized();
    const FixedVector3 velocity = m.LastMove / frame.DeltaTime() * Dot(m.LastMove.Normalized(), pull);
    const FixedNum speed = velocity.Length();
    const int32_t steps = (speed / PrototypeConfig::GetMaxSpeed(true)).ToInt() + 1;
    movable->Velocity = {velocity.X / steps, velocity.Y / steps, velocity.Z / steps};
    FixedVector3 end = pose->Position;
    pose->Position +=
        AvatarControllerUtils::GeneralMove(frame, m.RopeControlledPlayer, *movable, end, speed, pull, Hard, Hard);
}

// Running costs stamina, and ends without it.
void PayForRunning(Frame& frame, const Filter& f) {
    Avatar* avatar = f.Movable->InRunning ? frame.TryGet<Avatar>(f.Entity) : nullptr;
    if (!avatar) return;
    const int32_t cost = AvatarConfig::GetAvatarData(avatar->AvatarId).ConsumeVigor;
    if (avatar->Vigor < cost) {
        f.Movable->InRunning = false;
        if (AvatarRecover* recover = frame.TryGet<AvatarRecover>(f.Entity))
            recover->LastRecoverVigorTic = frame.Number();
        SdOutRunningEvent::ExecuteEvent(frame, f.Entity);
    } else if (cost >= 1) {
        avatar->Vigor -= cost;
        EntityCommandBufferSystem::PushEvent<EventAvatarPropertyChange>(
            frame, f.Entity, f.Entity, RecoverType::Vigor, -cost, false, HarmSource::Base, RecoverSource::Any);
    }
}

void SetStillnessTick(Frame& frame, const Filter& f) {
    if (f.Movable->StartStillnessTick == 0) {
        f.Movable->StartStillnessTick = frame.Number();
        OnStillnessStartEvent::OnStillnessStart(frame, f.Entity);
    }
    OnStillnessEvent::OnStillness(frame, f.Entity);
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("MovementMainSystem") {
        HandleAdded<Movable>([](Frame& frame, EntityHandle entity, Movable& movable) {
            if (const Pose3D* pose = frame.TryGet<Pose3D>(entity)) movable.Forward = pose->Forward().XZ().Normalized();
            movable.CanBeingRepel = 0;
        });
    }

    void Update(Frame& frame, Filter& f) override {
        if (FrameExtensions::InEnd(frame) || IsIn(frame, f.Entity, CombatState::Death)) return;
        if (bool canRun = CanRunning(frame, f.Entity); canRun != f.Movable->InRunning) {
            f.Movable->InRunning = canRun;
            (canRun ? SdInRunningEvent::ExecuteEvent : SdOutRunningEvent::ExecuteEvent)(frame, f.Entity);
        }
        if (f.Movable->ControlType != ControlType::None) return ResetStillnessTick(frame, f.Entity);

        const bool isPushed = f.Movable->Move.SqrLength().Raw > 0; // the movement stick is off centre
        if (isPushed) SdOnDragMoveJoystickEvent::ExecuteEvent(frame, f.Entity);
        SdOnNormalMoveEvent::On(frame, f.Entity);
        if (ForbiddenSystem::CheckForbiddenAction(frame, f.Entity, ForbiddenType::Move))
            return ResetStillnessTick(frame, f.Entity);
        if (isPushed) {
            if (f.Movable->RopeControlledPlayer) DragRope(frame, f);
            SdOnMoveEvent::ExecuteEvent(frame, f.Entity, f.Movable->MoveSpeed);
            PayForRunning(frame, f);
        } else if (ParamUtils::GetCanStillness(frame, f.Entity) && !KnapsackUtils::IsDisguise(frame, f.Entity)) {
            return SetStillnessTick(frame, f);
        }
        ResetStillnessTick(frame, f.Entity);
    }
};

} // namespace

bool CanRunning(ThreadFrameView frame, EntityHandle entity) {
    const Movable* movable = frame->TryGet<Movable>(entity);
    if (!movable || !movable->CanInRunning || !movable->CanInRunning2) return false;
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    if (!fsm || fsm->InBattle) return false;
    switch (fsm->State) {
    case CombatState::Idle:
    case CombatState::Reload:
    case CombatState::Switch:
    case CombatState::Spell:
    case CombatState::PreSpell:
        break;
    default:
        return false;
    }
    const Avatar* avatar = frame->TryGet<Avatar>(entity);
    return avatar && avatar->Vigor >= AvatarConfig::GetAvatarData(avatar->AvatarId).ConsumeVigor;
}

void ResetStillnessTick(Frame& frame, EntityHandle entity) {
    Movable* movable = frame.TryGet<Movable>(entity);
    if (!movable || movable->StartStillnessTick == 0) return;
    movable->StartStillnessTick = 0;
    OnStillnessEndEvent::OnStillnessEnd(frame, entity);
}

bool Repel(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum force, int32_t ticks) {
    Movable* m = frame.TryGet<Movable>(entity);
    if (!m || m->ControlType == ControlType::ForcedMove || m->CanBeingRepel > 0) return false;
    if (ticks == 0) ticks = AvatarConfig::GetRepelTime();
    const FixedNum excess = force - FixedNum(m->Mass);
    if (ticks < 1 || excess <= 0) return false;

    const bool isNew = m->ControlType == ControlType::None;
    if (isNew) {
        m->ControlType = ControlType::Repel;
        m->ControlTime = frame.Number();
    }
    m->ControlTime += ticks + 1;
    direction = direction.Normalized();
    if (direction.SqrLength().Raw == 0) direction = -TransformUtils::Forward(frame, entity);
    m->FastDirection = FromXZ(direction.Normalized());
    m->ControlSpeed = CombatUtils::GetSpeedValByFrame(excess / FixedNum(1000) / ticks);
    if (isNew)
        for (ForbiddenType type : RepelBans) ForbiddenSystem::AddForbiddenAction(frame, entity, type);
    return true;
}

int32_t ForcedMove(Frame& frame, EntityHandle entity, FixedVector2 direction, FixedNum speed, int32_t ticks,
                   FixedNum acceleration) {
    Movable* m = frame.TryGet<Movable>(entity);
    if (!m || ticks == 0 || m->ControlType == ControlType::Repel) return 0;
    if (m->ControlType == ControlType::None) {
        m->ControlType = ControlType::ForcedMove;
        m->ControlTime = frame.Number();
    }
    m->ControlTime += ticks;
    m->FastDirection = FromXZ(direction);
    m->ControlSpeed = speed;
    m->ForcedAcc = acceleration;
    return m->ControlTime;
}

void StopForcedMove(Frame& frame, EntityHandle entity) {
    Movable* m = frame.TryGet<Movable>(entity);
    if (!m || m->ControlType != ControlType::ForcedMove) return;
    m->ControlType = ControlType::None;
    m->ControlTime = 0;
}

int32_t ChangeCanBeingRepel(Frame& frame, EntityHandle entity, int32_t delta) {
    Movable* m = frame.TryGet<Movable>(entity);
    return m ? m->CanBeingRepel = std::max(0, m->CanBeingRepel + delta) : 0;
}

bool ChangeOnlyMoveFace(Frame& frame, EntityHandle entity, bool isOnly) {
    Movable* m = frame.TryGet<Movable>(entity);
    if (m) m->IsOnlyMoveFace = isOnly;
    return m && isOnly;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::MovementMainSystem
