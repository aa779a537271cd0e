#include "client/bridge/duv_entity_view.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/logger_manager.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/events.h"

namespace client {

using namespace lockstep;
using sim::SimpleFrame, sim::SimpleFrameBuffer;
namespace SimpleFrameUtils = sim::SimpleFrameUtils;

COMPONENT(DUVEntityView, EntityViewBase, showOriginalInfo, showDebugInfo, cacheFrameCount, smoothDelayFrame, threshold,
          acceleration, translateThreshold, localSimulateFrame, turnsWithStick)

void DUVEntityView::OnEnable() {
    NeedDeactive = false;
    Restart();
    SimEventDispatcher::Subscribe<sim::EventTransfer>(this, [this](sim::EventTransfer& event) {
        if (event.Entity != EntityHandle || &event.Game() != VorlanTools::GetVorlanGame()) return;
        const sim::GameStatus status = VorlanTools::FrameOf(event.Game()).GameStatus();
        if (status != sim::GameStatus::UnInit && status != sim::GameStatus::End) JumpTo(event.Point);
    });
    SimEventDispatcher::Subscribe<sim::EventRebirth>(this, [this](sim::EventRebirth& event) {
        if (event.Entity == EntityHandle && &event.Game() == VorlanTools::GetVorlanGame()) JumpTo(event.Point);
    });
}

// Clears the state of the entity that was shown before.
void DUVEntityView::Restart() {
    m_placed = {};
    m_interpolationFactor = SmoothMoveSpeed = 0;
    m_lastDataNumber = m_lastSmoothCount = 0;
    m_between = {};
    m_eased = {};
    m_stands = false;
    m_prediction = {};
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
    if (m_placed && m_placed != EntityHandle) Restart();
    if (showOriginalInfo) ShowOriginal(*pose);
    m_tickSeconds = ToFloat(game.DeltaTime());
    SimpleFrameBuffer& ring = SimpleFrameUtils::GetSimpleFrameBuffer(EntityHandle, SIMULATE_FRAME_COUNT);
    LocalSimulatePredicted(*verified, *pose);
    m_eased.AddError(ring, m_between);

    const int frameCount = SmoothFrameCount();
    const float tolerated = threshold + float(frameCount);
    const float speed = tolerated < float(ring.Count) ? 1 + (float(ring.Count) - tolerated) * acceleration * 0.001f : 1;
    if (m_stands && ring.Count > 0) { // drop the ticks that passed while the character stood
        const FixedVector3 stood = ring[ring.Index].Position;
        ring.RemoveSimpleFrame(ring.Count - frameCount);
        m_eased.Left += ToScene(stood - ring[ring.Index].Position);
    }
    SimpleFrame shown;
    if (SmoothView(shown, ring, frameCount, speed)) {
        m_eased.Fade(engine::Time::Delta());
        Apply(ToScene(shown.Position), ToScene(shown.Rotation), m_eased.Left, glm::quat(1, 0, 0, 0));
        m_placed = EntityHandle;
        m_stands = IsPredicted() && KeepWindow(ring, frameCount);
    } else if (!m_placed && !WaitsForPoses(ring, verified->Number())) {
        Apply(ToScene(pose->Position), ToScene(pose->Rotation), glm::vec3(0), glm::quat(1, 0, 0, 0));
        if (ring.Count == 0) SimpleFrameUtils::InsertPose(*verified, EntityHandle); // the first pose of its path
    }
    SimpleFrameUtils::EndViewMeasure(shown.Number);
}

// Whether a new view stays at its first pose until there are enough poses to interpolate. Entities that never move
// record no poses, and are shown at once.
bool DUVEntityView::WaitsForPoses(SimpleFrameBuffer& ring, int tick) {
    return ring.Count > 1 || (ring.Count == 1 && ring[ring.Tail()].Number == tick);
}

bool DUVEntityView::IsPredicted() const { return localSimulateFrame > 0 && CameraFollow::IsSelf(EntityHandle); }
void DUVEntityView::LocalSimulatePredicted(sim::ThreadFrameView frame, const Pose3D& pose) {
    if (!IsPredicted()) return;
    m_prediction.TurnsWithStick = turnsWithStick;
    m_prediction.IsLogged = showDebugInfo;
    const int maxTicks = std::min(localSimulateFrame, SIMULATE_FRAME_COUNT - CacheMinFrame - 1);
    m_prediction.PredictPoses(frame, EntityHandle, pose,
                              std::min(MovementPrediction::TicksPolled(frame->Number()), maxTicks));
}

void DUVEntityView::Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) {
    EntityViewBase::Apply(position, rotation, error, errorRotation);
    if (LoggerManager::IsOpenUInfo && position != glm::vec3(0) && CameraFollow::IsSelf(EntityHandle))
        LoggerManager::UInfo("RealPosition->", false, glm::length(position), ToSim(Owner().Position), ToSim(position),
                             "CorrectVector->", glm::length(error), ToSim(error));
}

void DUVEntityView::ShowOriginal(const Pose3D& pose) {
    if (!m_entityReal) {
        Object& marker = engine::NewObject("Verified pose");
        marker.Add<engine::ModelRenderer>().model = "Halo";
        marker.Scale = glm::vec3(0.5f);
        m_entityReal = &marker;
    }
    m_entityReal->Position = ToScene(pose.Position);
    m_entityReal->Rotation = ToScene(pose.Rotation);
}

// Smoothing drops the poses of a standing character, and waits for new ones before it moves again. The player's own
// character keeps a window of them, to walk in the same frame in which the stick is pushed. False: it isn't standing.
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
    rules.HasPredictions = true;
    rules.FullCount = SIMULATE_FRAME_COUNT;
    rules.FactorName = "m_InterpolationFactor";
    rules.Position = Owner().Position - m_eased.Left; // the last shown position, without the correction
    const bool isShown = SmoothUtil::SmoothView(shown, ring, param, rules, EntityHandle, &m_between);
    m_interpolationFactor = param.Factor;
    SmoothMoveSpeed = param.MoveSpeed;
    m_lastSmoothCount = param.LastSmoothCount;
    m_lastDataNumber = param.LastDataNumber;
    return isShown;
}

} // namespace client
