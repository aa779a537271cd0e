#include "client/bridge/walk_ahead.h"

#include <algorithm>
#include <utility>

#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "common/log.h"
#include "sim/actors/avatar_controller_utils.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/transfer_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using namespace lockstep;
using sim::Movable;
namespace SimpleFrameUtils = sim::SimpleFrameUtils;

int WalkAhead::TicksPolled(int verifiedTick) { return std::max(LocalInput::InputFrame + 2 - verifiedTick, 1); }

namespace {

constexpr FixedNum Least = FixedNum::FromRaw(65), Hard = 1000;

// One tick of a character that walks by itself, with the simulation's own controller.
void Walk(sim::ThreadFrameView frame, lockstep::EntityHandle entity, Movable& movable, FixedVector3& position,
          FixedVector2 move) {
    using namespace sim;
    if (movable.Velocity.Length() > Least || move.Length() > Least) {
        FixedVector3 end = position; // the controller moves what it is given
        position += AvatarControllerUtils::GeneralMove(frame, entity, movable, end, movable.MoveSpeed,
                                                       FromXZ(move.Normalized()));
    }
    if (movable.AddVelocity.Length() > Least) {
        FixedVector3 velocity = movable.Velocity, end = position;
        const FixedVector3 way = AvatarControllerUtils::GeneralMoveAlt(
            frame, entity, velocity, end, movable.AddVelocity.Length(), FromXZ(movable.AddVelocity.Normalized()));
        position.X += way.X, position.Z += way.Z;
    }
}

} // namespace

// How fast it will walk. Somebody out of breath slows down for single ticks: only what lasts counts for those ahead.
FixedNum WalkAhead::SpeedAhead(sim::ThreadFrameView frame, EntityHandle entity, const Movable& movable) {
    const FixedNum speed = Max(
        0, sim::AvatarControllerUtils::SpeedInState(frame, entity, movable.CurrMaxMoveSpeed) + movable.ExtraMoveSpeed);
    if (frame->Number() != m_speedTick) m_lastSpeed = std::exchange(m_speed, speed), m_speedTick = frame->Number();
    return Max(speed, m_lastSpeed);
}

void WalkAhead::Note(sim::ThreadFrameView frame, EntityHandle entity, const Pose3D& pose, int ticks) {
    using namespace sim;
    const Movable* source = frame->TryGet<Movable>(entity);
    if (!source) return;
    const AIAgent* agent = frame->TryGet<AIAgent>(entity);
    if (agent && agent->AIType != AvatarAIType::None && agent->AIType != AvatarAIType::Unmanaged) return; // not by us
    const InputLink* link = frame->TryGet<InputLink>(entity);
    const FixedVector2 live =
        link && link->Player.IsValid() ? ToSim(LocalInput::GetMoveAxis(link->Player.Index())) : FixedVector2();
    Movable copy = *source;
    if (copy.ControlType == ControlType::None) copy.MoveSpeed = SpeedAhead(frame, entity, copy);
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    const bool isDead = fsm && fsm->State == CombatState::Death;
    const bool canMove = !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Move);
    const bool canTurn = !isDead && !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Rotate);
    // It faces where it goes unless it aims, or was told otherwise.
    const bool facesMove =
        TurnsWithStick && (source->Move == FixedVector2() || Dot(source->Move, source->Forward) > FixedNum(99) / 100);
    const Transfer* transfer = frame->TryGet<Transfer>(entity);
    FixedVector3 position = pose.Position;
    FixedQuaternion rotation = pose.Rotation;
    FixedVector2 forward = source->Forward;
    for (int k = 1; k <= ticks; ++k) {
        const int tick = frame->Number() + k;
        InputFrame input;
        const FixedVector2 move = InputBuffer::Instance().TryPopSimpleFrame(tick, input) ? input.MoveDir : live;
        if (isDead) {
            // lies where it fell
        } else if (transfer && transfer->Tick >= 1) {
            Transfer step = *transfer;
            step.Tick = std::max(step.Tick - (k - 1), 0);
            const FixedVector3 next = TransferUtils::ExecuteTransfer(position, step);
            position.X = next.X, position.Z = next.Z;
            if (IsLogged)
                common::SimLog::Info("SmoothView Transfer number->{0}/{1} pos->{2}", tick, frame->Number(), next);
        } else if (copy.ControlType == ControlType::Repel || copy.ControlType == ControlType::ForcedMove) {
            if (tick <= copy.ControlTime) {
                const FixedVector3 before = position;
                FixedVector3 end = position;
                const FixedVector3 way = AvatarControllerUtils::GeneralMove(frame, entity, copy, end, copy.MoveSpeed,
                                                                            copy.MoveDirection, Hard, Hard);
                position.X += way.X, position.Z += way.Z;
                copy.Velocity = {};
                if (IsLogged)
                    common::SimLog::Info(
                        "SmoothView ForcedMove number->{0} previousPos->{1} pos->{2} dis->{3} "
                        "curSpeed->{4} ptr->FastDirection->{5}",
                        tick, before, position, way.Length(), copy.MoveSpeed, copy.FastDirection);
            }
        } else if (canMove) {
            Walk(frame, entity, copy, position, move);
        }
        position.Y = PrototypeConfig::GetModelLimitY();

        if (!TurnsWithStick) rotation = pose.Rotation;
        if (facesMove && move.Length() > Least) forward = move.Normalized();
        const FixedVector2 facing = rotation.Forward().XZ();
        if (canTurn && FixedMath::Angle(forward.Normalized(), facing) > Least)
            rotation =
                FixedQuaternion::LookRotation(Lerp(facing, forward, frame->DeltaTime() * AvatarConfig::RotateSpeed2()));
        SimpleFrameUtils::InsertSimpleFrame(entity, {tick, position, rotation, false, false});
    }
}

} // namespace client
