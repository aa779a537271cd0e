#include "sim/actors/avatar_controller_utils.h"
#include "sim/actors/movement_main_system.h"
#include "sim/actors/transfer_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/input_system.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar_state.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/prototype_config.h"

// Graph nodes that move and rotate entities, or link one to another.
namespace sim::nodes {
namespace {

// Moves the entity by a velocity for one tick, in addition to its own movement.
struct SdAddVelocity : SdAction {
    SdNeeded<SdPortV2> Velocity;
    SD_NODE(SdAddVelocity, SdAction, Velocity)

    void Do(const SdContext& context) override {
        constexpr FixedNum Unlimited = 10'000;
        Movable& movable = context.F.Get<Movable>(context.Entity);
        Pose3D& pose = context.F.Get<Pose3D>(context.Entity);
        FixedVector2 added = Velocity.Value();
        // Copies, since GeneralMoveAlt changes them, and the entity must keep its own velocity.
        FixedVector3 position = pose.Position, velocity = movable.Velocity;
        movable.AddVelocity = added;
        pose.Position +=
            AvatarControllerUtils::GeneralMoveAlt(context.F, context.Entity, velocity, position, added.Length(),
                                                  FromXZ(added.Normalized()), Unlimited, Unlimited);
    }
};

struct SdAvatarFastMove : SdAction {
    FixedNum Speed;                // distance per second
    int32_t Time = 0;              // duration in ticks
    bool IsLimitDirection = false; // false: the stick controls the direction
    SdIn<SdPortFP> SpeedPort;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> InputTime;
    SdIn<SdPortV2> Direction;
    SdIn<SdPortFP> Acceleration;
    SD_NODE(SdAvatarFastMove, SdAction, Speed, Time, IsLimitDirection, SpeedPort, Target, InputTime, Direction,
            Acceleration)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAvatarFastMove Execute");
        EntityHandle target = Target.Or(context.Entity);
        FixedVector2 direction;
        if (IsLimitDirection) direction = Direction ? Direction.Value() : TransformUtils::Forward(context.F, target);
        MovementMainSystem::ForcedMove(context.F, target, direction, SpeedPort.Or(Speed), InputTime.Or(Time),
                                       Acceleration.Value());
    }
};
struct SdAvatarStopFastMove : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdAvatarStopFastMove, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAvatarStopFastMove Execute");
        MovementMainSystem::StopForcedMove(context.F, Target.Or(context.Entity));
    }
};

struct SdRepel : SdAction {
    FixedNum RepelForce;
    int32_t RepelTime = 0; // duration in ticks
    SdIn<SdPortEntity> Source;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV2> Direction; // default: away from Source
    SdIn<SdPortFP> InputRepelForce;
    SD_NODE(SdRepel, SdAction, RepelForce, RepelTime, Source, Target, Direction, InputRepelForce)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRepel Execute");
        EntityHandle source = Source.OrIfNone(context.Entity), target = Target.OrIfNone(context.Entity);
        FixedVector2 direction = Direction.Value();
        if (!Direction && target != source)
            direction = (context.F.Get<Pose3D>(target).Position - context.F.Get<Pose3D>(source).Position).XZ();
        if (direction.Length() == 0) direction = -TransformUtils::Forward(context.F, context.Entity);
        MovementMainSystem::Repel(context.F, target, direction.Normalized(), InputRepelForce.Or(RepelForce), RepelTime);
    }
};
struct SdChangeCanBeingRepel : SdAction {
    bool canBeingRepel = false; // not used; for graph editors
    int32_t val = 0;            // added to the counter Movable.CanBeingRepel: above 0, the target can't be knocked back
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeCanBeingRepel, SdAction, canBeingRepel, val, Target)

    void Do(const SdContext& context) override {
        MovementMainSystem::ChangeCanBeingRepel(context.F, Target.OrIfNone(context.Entity), val);
    }
};

struct SdFollow : SdAction {
    SdIn<SdPortEntity> Follower;
    SdIn<SdPortEntity> Target;
    FixedVector2 Offset; // in the target's local space
    SD_NODE(SdFollow, SdAction, Follower, Target, Offset)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdFollow Execute");
        EntityHandle target = Target.OrIfNone(context.Entity), follower = Follower.OrIfNone(context.Entity);
        Pose3D* pose = context.F.TryGet<Pose3D>(follower);
        if (pose && follower != target) pose->Position = context.F.Get<Pose3D>(target).TransformPoint(FromXZ(Offset));
    }
};

struct SdRotation : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV2> Direction;
    SD_NODE(SdRotation, SdAction, Target, Direction)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRotation Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        FixedVector2 direction = Direction ? Direction.Value() : TransformUtils::Forward(context.F, target);
        if (direction.Length() > 0) TransformUtils::Rotation(context.F, target, direction);
    }
};
struct SdChangeRotation : SdAction {
    SdIn<SdPortV2> Direction; // near zero: keeps the current direction
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeRotation, SdAction, Direction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeRotation Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        FixedVector2 direction = Direction.Value();
        direction =
            InputSystem::IsGiven(direction) ? direction.Normalized() : TransformUtils::Forward(context.F, target);
        TransformUtils::Rotation(context.F, target, direction);
    }
};

struct SdRotationVector : SdAction {
    SdIn<SdPortFP> Angle; // in degrees, around the vertical axis
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV2> Vector2; // default: the direction that the target faces
    SdOut<SdPortV2> Direction;
    SD_NODE(SdRotationVector, SdAction, Angle, Target, Vector2, Direction)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRotationVector Execute");
        FixedVector2 direction = Vector2.Or(context.F.Get<Pose3D>(Target.Or(context.Entity)).Forward().XZ());
        if (FixedNum angle = Angle.Value(); angle != 0)
            direction = CombatUtils::RotateRound(FromXZ(direction), angle, {}).XZ();
        Direction = direction.Normalized();
    }
};

// Forces the character to aim at an entity or along a direction, for Tick ticks. 0 ends it.
struct SdSetAttackDirection : SdAction {
    FixedVector2 Direction;
    SdIn<SdPortV2> InputDirection;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortEntity> AttackTarget;
    int32_t Tick = 0;
    SdIn<SdPortInt> InputTick;
    SD_NODE(SdSetAttackDirection, SdAction, Direction, InputDirection, Target, AttackTarget, Tick, InputTick)

    void Do(const SdContext& context) override {
        InputLink* link = context.F.TryGet<InputLink>(Target.OrIfNone(context.Entity));
        if (!link) return;
        link->TargetAttackTick = InputTick.Or(Tick);
        link->TargetAttackDirection = InputDirection.Or(Direction);
        link->AttackTarget = AttackTarget.Value();
    }
};
// Forces the character to move towards an entity or along a direction, for Tick ticks. 0 ends it.
struct SdSetMoveDirection : SdAction {
    FixedVector2 Direction;
    SdIn<SdPortV2> InputDirection;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortEntity> MoveTarget;
    int32_t Tick = 0;
    SdIn<SdPortInt> InputTick;
    SD_NODE(SdSetMoveDirection, SdAction, Direction, InputDirection, Target, MoveTarget, Tick, InputTick)

    void Do(const SdContext& context) override {
        InputLink* link = context.F.TryGet<InputLink>(Target.OrIfNone(context.Entity));
        if (!link) return;
        link->TargetMoveTick = InputTick.Or(Tick);
        link->TargetMoveDirection = InputDirection.Or(Direction);
        link->MoveTarget = MoveTarget.Value();
    }
};

struct SdTransferTarget : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV3> TargetPoint; // position on the ground; if not wired, the chain ends here
    SdIn<SdPortFP> speed;       // 0: the value from the table
    int32_t SourceKey = 0;      // passed to graphs that handle the transfer event
    bool IsInstant = false;
    SD_NODE(SdTransferTarget, SdAction, Target, TargetPoint, speed, SourceKey, IsInstant)

    SdLink Execute(const SdContext& context) override { return TargetPoint ? SdAction::Execute(context) : SdLink(); }
    void Do(const SdContext& context) override {
        ProfilerScope scope("TransferTarget Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        FixedVector3 point = FromXZ(TargetPoint.Value().XZ(), PrototypeConfig::GetModelLimitY());
        if (!IsInstant) {
            TransferUtils::TransferTarget(context.F, target, point, 0, speed.Value());
            return;
        }
        context.F.Get<Pose3D>(target).Position = point;
        EntityCommandBufferSystem::PushEvent<EventTransfer>(context.F, target, point);
        SdBeingTransferEvent::ExecuteEvent(context.F, target, SourceKey);
    }
};

// Ties two characters together: the controller pulls the other one along.
struct SdSetRopeControl : SdAction {
    SdIn<SdPortEntity> controller;
    SdIn<SdPortEntity> controlee;
    SdNeeded<SdPortFP> minDistance;
    SD_NODE(SdSetRopeControl, SdAction, controller, controlee, minDistance)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SetRopeControl Execute");
        EntityHandle from = controller.Or(context.Entity), to = controlee.Or(context.Entity);
        if (from && to && from != to) {
            Movable& movable = context.F.Get<Movable>(from);
            movable.RopeControlledPlayer = to;
            movable.MinControlDistance = minDistance.Value();
        }
        return SdAction::Execute(context);
    }
};
struct SdUnsetRopeControl : SdAction {
    SdIn<SdPortEntity> controller;
    SD_NODE(SdUnsetRopeControl, SdAction, controller)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdUnsetRopeControl Execute");
        if (Movable* movable = context.F.TryGet<Movable>(controller.Or(context.Entity)))
            movable->RopeControlledPlayer = {};
        return SdAction::Execute(context);
    }
};

// Tells the view to show `source` attached to `target`; has no effect on the simulation.
struct SdSetLinkTarget : SdAction {
    SdIn<SdPortEntity> source;
    SdIn<SdPortEntity> target;
    MountPoint mountPoint{};
    SD_NODE(SdSetLinkTarget, SdAction, source, target, mountPoint)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetLinkTarget Execute");
        EntityHandle from = source.Or(context.Entity), to = target.Or(context.Entity);
        if (from && to && from != to) context.F.Events.SetLinkTarget(from, to, mountPoint);
    }
};

struct SdResetStillness : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdResetStillness, SdAction, Target)

    void Do(const SdContext& context) override {
        MovementMainSystem::ResetStillnessTick(context.F, Target.OrIfNone(context.Entity));
    }
};
struct SdResetThrowDirection : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdResetThrowDirection, SdAction, Target)

    void Do(const SdContext& context) override {
        if (auto* prop = context.F.TryGet<AvatarTacticalProp>(Target.OrIfNone(context.Entity)))
            prop->LastThrowingV2 = {};
    }
};

struct SdChangeExtraMoveSpeed : SdAction {
    FixedNum Speed;
    bool IsAdd = false;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeExtraMoveSpeed, SdAction, Speed, IsAdd, Target)

    void Do(const SdContext& context) override {
        if (Movable* movable = context.F.TryGet<Movable>(Target.OrIfNone(context.Entity)))
            movable->ExtraMoveSpeed = IsAdd ? movable->ExtraMoveSpeed + Speed : Speed;
    }
};
struct SdChangeUseAcc2Tick : SdAction {
    int32_t num = 0; // duration of the second acceleration, in ticks
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeUseAcc2Tick, SdAction, num, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeUseAcc2Tick Execute");
        if (Movable* movable = context.F.TryGet<Movable>(Target.OrIfNone(context.Entity)))
            movable->UseAcc2Tick = context.F.Number() + num;
    }
};

struct SdChangeOnlyMoveFace : SdAction {
    bool isOnly = false;
    SD_NODE(SdChangeOnlyMoveFace, SdAction, isOnly)
    void Do(const SdContext& context) override {
        MovementMainSystem::ChangeOnlyMoveFace(context.F, context.Entity, isOnly);
    }
};

} // namespace
} // namespace sim::nodes
