#include "client/bridge/duv_entity_view.h"

#include <algorithm>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/logger_manager.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/actors/avatar_controller_utils.h"
#include "sim/actors/forbidden_system.h"
#include "sim/actors/transfer_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ai_agent.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using namespace lockstep;
using sim::SimpleFrame, sim::SimpleFrameBuffer, sim::Movable;
namespace SimpleFrameUtils = sim::SimpleFrameUtils;

COMPONENT(DUVEntityView, EntityViewBase, showOriginalInfo, showDebugInfo, cacheFrameCount, smoothDelayFrame, threshold,
          acceleration, translateThreshold, localSimulateFrame, turnsWithStick)

void DUVEntityView::OnEnable() {
    NeedDeactive = false;
    BeginAnew();
    SimEventDispatcher::Subscribe<sim::EventTransfer>(this, [this](sim::EventTransfer& event) {
        if (event.Entity != EntityHandle || &event.Game() != VorlanTools::GetVorlanGame()) return;
        FrameCore* frame = event.Game().PredictedFrame() ? event.Game().PredictedFrame() : event.Game().VerifiedFrame();
        const sim::GameStatus status = static_cast<sim::Frame&>(*frame).GameStatus();
        if (status != sim::GameStatus::UnInit && status != sim::GameStatus::End) JumpTo(event.Point);
    });
    SimEventDispatcher::Subscribe<sim::EventRebirth>(this, [this](sim::EventRebirth& event) {
        if (event.Entity == EntityHandle && &event.Game() == VorlanTools::GetVorlanGame()) JumpTo(event.Point);
    });
}

// Nothing of the entity that it showed before is left.
void DUVEntityView::BeginAnew() {
    m_placed = {};
    m_interpolationFactor = SmoothMoveSpeed = 0;
    m_lastDataNumber = m_lastSmoothCount = 0;
    m_between = {};
    m_eased = {};
    m_stands = false;
    m_speed = m_lastSpeed = 0;
}

void DUVEntityView::OnDisable() {
    SimEventDispatcher::UnsubscribeAll(this);
    m_interpolationFactor = 0;
}

void DUVEntityView::JumpTo(FixedVector3 point) {
    SetTargetPosition(ToScene(point), true);
    m_between = {};
    m_eased = {};
    if (CameraFollow::IsFollow(EntityHandle)) CameraFollow::NeedUpdateCameraPosition = true;
}

void DUVEntityView::Place(SimGame& game, bool, bool) {
    auto* verified = static_cast<sim::Frame*>(game.VerifiedFrame());
    const Pose3D* pose = verified ? verified->TryGet<Pose3D>(EntityHandle) : nullptr;
    if (!pose) return;
    if (m_placed && m_placed != EntityHandle) BeginAnew();
    if (showOriginalInfo) ShowOriginal(*pose);
    m_tickSeconds = ToFloat(game.DeltaTime());
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(EntityHandle, SIMULATE_FRAME_COUNT);
    // As far as the player has already steered, whatever the network: further would be guessing.
    if (localSimulateFrame > 0)
        localSimulateFrame = std::clamp(LocalInput::InputFrame + 2 - verified->Number(), 1, SIMULATE_FRAME_COUNT - 3);
    LocalSimulatePredicted(*verified, *pose);
    NoteCorrection(ring);

    const int frameCount = SmoothFrameCount();
    const float tolerated = threshold + float(frameCount);
    const float speed = tolerated < float(ring.Count) ? 1 + (float(ring.Count) - tolerated) * acceleration * 0.001f : 1;
    if (m_stands) { // time has gone on meanwhile
        const FixedVector3 stood = ring[ring.Index].Position;
        ring.RemoveSimpleFrame(ring.Count - frameCount);
        m_eased += ToScene(stood - ring[ring.Index].Position);
    }
    SimpleFrame shown;
    if (SmoothView(shown, ring, frameCount, speed)) {
        FadeCorrection(engine::Time::Delta());
        Apply(ToScene(shown.Position), ToScene(shown.Rotation), m_eased, glm::quat(1, 0, 0, 0));
        m_placed = EntityHandle;
        m_stands = localSimulateFrame > 0 && CameraFollow::IsSelf(EntityHandle) && KeepWindow(ring, frameCount);
    } else if (!m_placed) { // what was just made, and what never moves
        Apply(ToScene(pose->Position), ToScene(pose->Rotation), glm::vec3(0), glm::quat(1, 0, 0, 0));
    }
    SimpleFrameUtils::EndViewMeasure(shown.Number);
}

void DUVEntityView::Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) {
    EntityViewBase::Apply(position, rotation, error, errorRotation);
    if (LoggerManager::IsOpenUInfo && position != glm::vec3(0) && CameraFollow::IsSelf(EntityHandle))
        LoggerManager::UInfo("RealPosition->", false, glm::length(position), ToSim(Owner().Position), ToSim(position),
                             "CorrectVector->", glm::length(error), ToSim(error));
}

void DUVEntityView::ShowOriginal(const Pose3D& pose) {
    if (!m_entityReal) {
        Object& marker = NewObject("Verified pose");
        marker.Add<ModelRenderer>().model = "Halo";
        marker.Scale = glm::vec3(0.5f);
        m_entityReal = &marker;
    }
    m_entityReal->Position = ToScene(pose.Position);
    m_entityReal->Rotation = ToScene(pose.Rotation);
}

// What the last shown moment would look like now: the difference is an error of the guesses. It is added to what is
// shown and fades, so that nobody sees a jump.
void DUVEntityView::NoteCorrection(SimpleFrameBuffer& ring) {
    const SimpleFrame &from = m_between.From, &to = m_between.To;
    if (from.Number <= 0) return;
    const SimpleFrame &fromNow = ring[from.Number % ring.Capacity()], &toNow = ring[to.Number % ring.Capacity()];
    if (fromNow.Number != from.Number || toNow.Number != to.Number) return;
    const FixedNum part = FromFloat(m_between.Part);
    m_eased += ToScene(Lerp(from.Position, to.Position, part) - Lerp(fromNow.Position, toNow.Position, part));
    if (glm::length(m_eased) > 5) m_eased = {}; // too far to run after
}

// Slowly enough that a small one can't be told from running.
void DUVEntityView::FadeCorrection(float seconds) {
    constexpr float Least = 1, Rate = 8; // units a second, parts of it a second
    const float left = glm::length(m_eased), step = std::max(Least, Rate * left) * seconds;
    m_eased = left > step ? m_eased * (1 - step / left) : glm::vec3(0);
}

// Smoothing drops the poses of who stands, and waits for new ones before he moves again. The player's own hero keeps
// them: he walks in the very frame in which the stick is pushed. False: he doesn't stand.
bool DUVEntityView::KeepWindow(SimpleFrameBuffer& ring, int frameCount) {
    if (ring.Count < 1) return false;
    const int capacity = ring.Capacity(), tail = ring.Tail();
    const SimpleFrame newest = ring[tail];
    if (!m_between.From.IsSameValue(newest) || !m_between.To.IsSameValue(newest)) return false;
    for (int back = 1; back < frameCount; ++back) {
        const SimpleFrame& each = ring[(tail + capacity - back) % capacity];
        if (each.Number != newest.Number - back || !each.IsSameValue(newest)) return false;
    }
    ring.Count = frameCount;
    ring.Index = (tail + capacity - frameCount + 1) % capacity;
    m_between = {ring[ring.Index], ring[ring.Index], 0};
    m_interpolationFactor = 0;
    m_lastSmoothCount = frameCount - 1;
    return true;
}

double DUVEntityView::ShownTime() const {
    const SimpleFrame &from = m_between.From, &to = m_between.To;
    return from.Number + double(m_between.Part) * (to.Number - from.Number);
}

void DUVEntityView::SyncSmoothParam(SmoothParam& param) const {
    param.Factor = m_interpolationFactor;
    param.MoveSpeed = SmoothMoveSpeed;
    param.HardSyncThreshold = translateThreshold;
    param.LastSmoothCount = m_lastSmoothCount;
    param.LastDataNumber = m_lastDataNumber;
}

bool DUVEntityView::SmoothView(SimpleFrame& shown, SimpleFrameBuffer& ring, int frameCount, float speed) {
    SmoothParam param;
    SyncSmoothParam(param);
    param.FrameCount = frameCount;
    param.FrameDelay = smoothDelayFrame;
    param.FrameCache = CacheMinFrame;
    param.SpeedScale = speed;
    param.Debug = showDebugInfo;
    SmoothUtil::ViewRules rules;
    rules.TickSeconds = m_tickSeconds;
    rules.HasGuesses = true;
    rules.FullCount = SIMULATE_FRAME_COUNT;
    rules.FactorName = "m_InterpolationFactor";
    rules.Position = Owner().Position - m_eased; // where the last moment lies now
    const bool isShown = SmoothUtil::SmoothView(shown, ring, param, rules, EntityHandle, &m_between);
    m_interpolationFactor = param.Factor;
    SmoothMoveSpeed = param.MoveSpeed;
    m_lastSmoothCount = param.LastSmoothCount;
    m_lastDataNumber = param.LastDataNumber;
    return isShown;
}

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
FixedNum DUVEntityView::SpeedAhead(sim::ThreadFrameView frame, const Movable& movable) {
    const FixedNum speed =
        Max(0, sim::AvatarControllerUtils::SpeedInState(frame, EntityHandle, movable.CurrMaxMoveSpeed) +
                   movable.ExtraMoveSpeed);
    if (frame->Number() != m_speedTick) m_lastSpeed = std::exchange(m_speed, speed), m_speedTick = frame->Number();
    return Max(speed, m_lastSpeed);
}

void DUVEntityView::LocalSimulatePredicted(sim::ThreadFrameView frame, const Pose3D& pose) {
    using namespace sim;
    const Movable* source = frame->TryGet<Movable>(EntityHandle);
    if (localSimulateFrame < 1 || !source || !CameraFollow::IsSelf(EntityHandle)) return;
    const AIAgent* agent = frame->TryGet<AIAgent>(EntityHandle);
    if (agent && agent->AIType != AvatarAIType::None && agent->AIType != AvatarAIType::Unmanaged) return; // not by us
    const InputLink* link = frame->TryGet<InputLink>(EntityHandle);
    const FixedVector2 live =
        link && link->Player.IsValid() ? ToSim(LocalInput::GetMoveAxis(link->Player.Index())) : FixedVector2();
    Movable copy = *source;
    if (copy.ControlType == ControlType::None) copy.MoveSpeed = SpeedAhead(frame, copy);
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(EntityHandle);
    const bool isDead = fsm && fsm->State == CombatState::Death;
    const bool canMove = !ForbiddenSystem::CheckForbiddenAction(frame, EntityHandle, ForbiddenType::Move);
    const bool canTurn = !isDead && !ForbiddenSystem::CheckForbiddenAction(frame, EntityHandle, ForbiddenType::Rotate);
    // It faces where it goes unless it aims, or was told otherwise.
    const bool facesMove =
        turnsWithStick && (source->Move == FixedVector2() || Dot(source->Move, source->Forward) > FixedNum(99) / 100);
    const Transfer* transfer = frame->TryGet<Transfer>(EntityHandle);
    FixedVector3 position = pose.Position;
    FixedQuaternion rotation = pose.Rotation;
    FixedVector2 forward = source->Forward;
    for (int k = 1; k <= localSimulateFrame; ++k) {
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
            if (showDebugInfo)
                common::SimLog::Info("SmoothView Transfer number->{0}/{1} pos->{2}", tick, frame->Number(), next);
        } else if (copy.ControlType == ControlType::Repel || copy.ControlType == ControlType::ForcedMove) {
            if (tick <= copy.ControlTime) {
                const FixedVector3 before = position;
                FixedVector3 end = position;
                const FixedVector3 way = AvatarControllerUtils::GeneralMove(
                    frame, EntityHandle, copy, end, copy.MoveSpeed, copy.MoveDirection, Hard, Hard);
                position.X += way.X, position.Z += way.Z;
                copy.Velocity = {};
                if (showDebugInfo)
                    common::SimLog::Info(
                        "SmoothView ForcedMove number->{0} previousPos->{1} pos->{2} dis->{3} "
                        "curSpeed->{4} ptr->FastDirection->{5}",
                        tick, before, position, way.Length(), copy.MoveSpeed, copy.FastDirection);
            }
        } else if (canMove) {
            Walk(frame, EntityHandle, copy, position, move);
        }
        position.Y = PrototypeConfig::GetModelLimitY();

        if (!turnsWithStick) rotation = pose.Rotation;
        if (facesMove && move.Length() > Least) forward = move.Normalized();
        const FixedVector2 facing = rotation.Forward().XZ();
        if (canTurn && FixedMath::Angle(forward.Normalized(), facing) > Least)
            rotation =
                FixedQuaternion::LookRotation(Lerp(facing, forward, frame->DeltaTime() * AvatarConfig::RotateSpeed2()));
        SimpleFrameUtils::InsertSimpleFrame(EntityHandle, {tick, position, rotation, false, false});
    }
}

} // namespace client
