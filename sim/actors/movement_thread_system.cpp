#include "sim/actors/avatar_controller_utils.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/repel_bans.h"
#include "sim/actors/transfer_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/movable.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/prototype_config.h"

// Moves and rotates every entity with a Movable.
namespace sim::MovementThreadSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::Movable* Movable;
    Pose3D* Trans;
};

constexpr FixedNum Hard = 1000; // acceleration and braking of forced movement: full speed at once

// Changes the current speed limit by one step towards MaxMoveSpeed.
void RampSpeed(Movable& m) {
    const FixedNum step = MovableConfig::Acceleration1;
    if (m.MaxMoveSpeed == 0)
        m.CurrMaxMoveSpeed = 0;
    else if (m.CurrMaxMoveSpeed > m.MaxMoveSpeed)
        m.CurrMaxMoveSpeed = Max(m.CurrMaxMoveSpeed - step, m.MaxMoveSpeed);
    else
        m.CurrMaxMoveSpeed = Min(m.CurrMaxMoveSpeed + step, m.MaxMoveSpeed);
}

// One tick of a knock-back or forced move. The velocity is reset, so that the entity stops at the end.
void MoveForced(ThreadFrameView frame, const Filter& f, FixedVector3 direction) {
    FixedVector3 end = f.Trans->Position;
    f.Trans->Position += AvatarControllerUtils::GeneralMove(frame, f.Entity, *f.Movable, end, f.Movable->ControlSpeed,
                                                            direction.Normalized(), Hard, Hard);
    f.Trans->Position.Y = PrototypeConfig::GetModelLimitY();
    f.Movable->Velocity = {};
}

void MoveFreely(ThreadFrameView frame, const Filter& f, FixedNum speed, bool canMove) {
    Movable& m = *f.Movable;
    Pose3D& pose = *f.Trans;
    bool isMoving = m.Move.SqrLength().Raw > 0 || m.Velocity.SqrLength().Raw > 0;
    if (!isMoving || !canMove || TransferUtils::InTransfer(frame, f.Entity)) {
        m.MoveSpeed = 0;
        m.Distance = 0;
        return;
    }
    const FixedVector3 start = pose.Position, velocity = m.Velocity;
    FixedVector3 end = start;
    m.LastMove = AvatarControllerUtils::GeneralMove(frame, f.Entity, m, end, speed, FromXZ(m.Move.Normalized()));
    m.LastVelocity = velocity;
    m.LastSpeed = speed;
    pose.Position += m.LastMove;
    pose.Position.Y = PrototypeConfig::GetModelLimitY();
    if (AvatarInteraction* interaction = frame->TryGet<AvatarInteraction>(f.Entity)) interaction->IsMove = true;
    m.Distance = Distance(start.XZ(), pose.Position.XZ());
}

class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("MovementThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& f) override {
        Movable& m = *f.Movable;
        Pose3D& pose = *f.Trans;
        RampSpeed(m);
        m.AddVelocity = {};
        FixedNum speed = m.CurrMaxMoveSpeed;
        const CombatFsm* fsm = frame->TryGet<CombatFsm>(f.Entity);
        if (fsm && frame->Has<Avatar>(f.Entity)) {
            if (fsm->State == CombatState::Death) return;
            speed = AvatarControllerUtils::SpeedInState(frame, f.Entity, speed);
        } else if (const Damageable* d = frame->TryGet<Damageable>(f.Entity); d && d->Health + d->ReplyHealth < 1) {
            speed = 0;
        }
        speed = Max(0, speed + m.ExtraMoveSpeed);
        const bool canMove = !ForbiddenSystem::CheckForbiddenAction(frame, f.Entity, ForbiddenType::Move);
        if (!canMove) speed = 0;
        m.Distance = 0;

        const int32_t now = frame->Number();
        const FixedVector3 ahead = FromXZ(m.Forward);
        switch (m.ControlType) {
        case ControlType::Repel:
            if (now <= m.ControlTime)
                MoveForced(frame, f, m.FastDirection != FixedVector3() ? m.FastDirection : -ahead);
            if (now >= m.ControlTime) {
                m.ControlType = ControlType::None;
                for (ForbiddenType type : RepelBans) ForbiddenSystem::RemoveForbiddenAction(frame, f.Entity, type);
            }
            break;
        case ControlType::ForcedMove:
            if (now <= m.ControlTime) {
                FixedVector3 direction = m.FastDirection;
                if (direction == FixedVector3()) direction = FromXZ(m.Move);
                if (direction == FixedVector3()) direction = ahead;
                m.ControlSpeed = Max(0, m.ControlSpeed + m.ForcedAcc);
                MoveForced(frame, f, direction);
            }
            if (now >= m.ControlTime) m.ControlType = ControlType::None;
            break;
        default:
            MoveFreely(frame, f, speed, canMove);
        }

        FixedVector2 facing = pose.Forward().XZ();
        if (FixedMath::Angle(m.Forward.Normalized(), facing).Raw >= 66 &&
            !ForbiddenSystem::CheckForbiddenAction(frame, f.Entity, ForbiddenType::Rotate)) {
            facing = Lerp(facing, m.Forward, frame->DeltaTime() * AvatarConfig::RotateSpeed2());
            pose.Rotation = FixedQuaternion::LookRotation(facing);
        }
        SimpleFrameUtils::InsertPose(frame, f.Entity);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::MovementThreadSystem
