#include "client/bridge/movement_prediction.h"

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

int MovementPrediction::TicksPolled(int verifiedTick) { return std::max(LocalInput::InputFrame + 2 - verifiedTick, 1); }

namespace {

constexpr FixedNum MinMove = sim::AvatarControllerUtils::MoveThreshold, Hard = 1000;

// The character's predicted state, advanced tick by tick from the last verified one.
struct HeroAhead {
    sim::ThreadFrameView Frame;
    EntityHandle Entity;
    Movable Body;
    FixedVector3 Position;
    FixedQuaternion Rotation;
    FixedVector2 Forward;
    bool IsLogged;

    void Carry(int tick, sim::Transfer transfer); // while a Transfer moves it to another place
    void Push(int tick);
    void Walk(FixedVector2 move);
    void Turn();
};

void HeroAhead::Carry(int tick, sim::Transfer transfer) {
    transfer.Tick = std::max(transfer.Tick - (tick - Frame->Number() - 1), 0);
    const FixedVector3 next = sim::TransferUtils::ExecuteTransfer(Position, transfer);
    Position.X = next.X;
    Position.Z = next.Z;
    if (IsLogged) common::SimLog::Info("SmoothView Transfer number->{0}/{1} pos->{2}", tick, Frame->Number(), next);
}

void HeroAhead::Push(int tick) {
    if (tick > Body.ControlTime) return;
    const FixedVector3 before = Position;
    FixedVector3 end = Position; // GeneralMove changes its argument
    const FixedVector3 delta = sim::AvatarControllerUtils::GeneralMove(Frame, Entity, Body, end, Body.MoveSpeed,
                                                                       Body.MoveDirection, Hard, Hard);
    Position.X += delta.X;
    Position.Z += delta.Z;
    Body.Velocity = {};
    if (IsLogged)
        common::SimLog::Info(
            "SmoothView ForcedMove number->{0} previousPos->{1} pos->{2} dis->{3} "
            "curSpeed->{4} ptr->FastDirection->{5}",
            tick, before, Position, delta.Length(), Body.MoveSpeed, Body.FastDirection);
}

void HeroAhead::Walk(FixedVector2 move) {
    using namespace sim;
    if (Body.Velocity.Length() > MinMove || move.Length() > MinMove) {
        FixedVector3 end = Position;
        Position +=
            AvatarControllerUtils::GeneralMove(Frame, Entity, Body, end, Body.MoveSpeed, FromXZ(move.Normalized()));
    }
    if (Body.AddVelocity.Length() > MinMove) {
        FixedVector3 velocity = Body.Velocity, end = Position;
        const FixedVector3 delta = AvatarControllerUtils::GeneralMoveAlt(
            Frame, Entity, velocity, end, Body.AddVelocity.Length(), FromXZ(Body.AddVelocity.Normalized()));
        Position.X += delta.X;
        Position.Z += delta.Z;
    }
}

void HeroAhead::Turn() {
    const FixedVector2 facing = Rotation.Forward().XZ();
    if (FixedMath::Angle(Forward.Normalized(), facing) <= MinMove) return;
    const FixedNum part = Frame->DeltaTime() * sim::AvatarConfig::RotateSpeed2();
    Rotation = FixedQuaternion::LookRotation(Lerp(facing, Forward, part));
}

bool IsSteeredByOthers(sim::ThreadFrameView frame, EntityHandle entity) {
    const sim::AIAgent* agent = frame->TryGet<sim::AIAgent>(entity);
    return agent && agent->AIType != sim::AvatarAIType::None && agent->AIType != sim::AvatarAIType::Unmanaged;
}

FixedVector2 StickNow(sim::ThreadFrameView frame, EntityHandle entity) {
    const sim::InputLink* link = frame->TryGet<sim::InputLink>(entity);
    if (!link || !link->Player.IsValid()) return {};
    return ToSim(LocalInput::GetMoveAxis(link->Player.Index()));
}

} // namespace

// The predicted walking speed: the higher one of the last two ticks, since an exhausted character slows down for single
// ticks.
FixedNum MovementPrediction::PredictSpeed(sim::ThreadFrameView frame, EntityHandle entity, const Movable& movable) {
    const FixedNum speed = Max(
        0, sim::AvatarControllerUtils::SpeedInState(frame, entity, movable.CurrMaxMoveSpeed) + movable.ExtraMoveSpeed);
    if (frame->Number() != m_speedTick) {
        m_lastSpeed = std::exchange(m_speed, speed);
        m_speedTick = frame->Number();
    }
    return Max(speed, m_lastSpeed);
}

void MovementPrediction::PredictPoses(sim::ThreadFrameView frame, EntityHandle entity, const Pose3D& pose, int ticks) {
    using namespace sim;
    const Movable* source = frame->TryGet<Movable>(entity);
    if (!source || IsSteeredByOthers(frame, entity)) return;
    HeroAhead hero{frame, entity, *source, pose.Position, pose.Rotation, source->Forward, IsLogged};
    const ControlType control = source->ControlType;
    if (control == ControlType::None) hero.Body.MoveSpeed = PredictSpeed(frame, entity, hero.Body);

    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    const bool isDead = fsm && fsm->State == CombatState::Death;
    const Transfer* transfer = frame->TryGet<Transfer>(entity);
    const bool isCarried = transfer && transfer->Tick >= 1;
    const bool isPushed = control == ControlType::Repel || control == ControlType::ForcedMove;
    const bool canMove = !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Move);
    const bool canTurn = !isDead && !ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Rotate);
    // The character faces its move direction unless it aims, or another direction was set.
    const bool facesMove =
        TurnsWithStick && (source->Move == FixedVector2() || Dot(source->Move, source->Forward) > FixedNum(99) / 100);

    const FixedVector2 live = StickNow(frame, entity);
    for (int tick = frame->Number() + 1; tick <= frame->Number() + ticks; ++tick) {
        InputFrame input;
        const FixedVector2 move = InputBuffer::Instance().TryPopSimpleFrame(tick, input) ? input.MoveDir : live;
        if (isDead) {
            // Stays where it fell.
        } else if (isCarried)
            hero.Carry(tick, *transfer);
        else if (isPushed)
            hero.Push(tick);
        else if (canMove)
            hero.Walk(move);
        hero.Position.Y = PrototypeConfig::GetModelLimitY();

        if (!TurnsWithStick) hero.Rotation = pose.Rotation;
        if (facesMove && move.Length() > MinMove) hero.Forward = move.Normalized();
        if (canTurn) hero.Turn();
        SimpleFrameUtils::InsertSimpleFrame(entity, {tick, hero.Position, hero.Rotation, false, false});
    }
}

} // namespace client
