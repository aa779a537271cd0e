#pragma once
#include "client/bridge/eased_correction.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/movement_prediction.h"
#include "client/bridge/smooth_util.h"
#include "engine/reflect/class_info.h"

// The view of a moving entity: interpolates the poses that the simulation records in each tick. The player's own
// character responds without delay: its next ticks are predicted here (MovementPrediction).
namespace client {

using engine::Object, engine::Ref;

class DUVEntityView : public EntityViewBase {
  public:
    // Settings of the view template.
    bool showOriginalInfo = false, showDebugInfo = false;
    int cacheFrameCount = 1;      // size of the window of poses, less CacheMinFrame
    int smoothDelayFrame = 0;     // number of newest poses that are held back
    float threshold = 2;          // poses beyond the window before playback speeds up
    float acceleration = 50;      // speed-up for each further pose, in thousandths
    float translateThreshold = 2; // longer steps are jumps, which aren't interpolated
    // Most ticks by which the player's own character is predicted; at most two of them have no polled input yet.
    int localSimulateFrame = 0;
    // The player's own character turns to its move direction at once, before the simulation turns it.
    bool turnsWithStick = true;

    static constexpr int CacheMinFrame = 2, SIMULATE_FRAME_COUNT = 20;

    float SmoothMoveSpeed = 0; // visible speed, units per second
    bool NeedDeactive = false; // recycled, and deactivated soon
    int SmoothFrameCount() const { return cacheFrameCount + CacheMinFrame; }
    void SyncSmoothParam(SmoothParam& param) const;
    glm::vec3 Eased() const { return m_eased.Left; } // the part of a prediction error that is still to fade out
    double ShownTime() const;                        // the interpolated time, in ticks

    void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) override;
    void Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) override;
    void OnEnable() override;
    void OnDisable() override;

    // The steps of Place.
    void LocalSimulatePredicted(sim::ThreadFrameView frame, const lockstep::Pose3D& pose);
    bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, int frameCount, float speed);

  private:
    void Restart();
    void JumpTo(lockstep::FixedVector3 point);
    void ShowOriginal(const lockstep::Pose3D& pose);
    bool IsPredicted() const;
    static bool WaitsForPoses(sim::SimpleFrameBuffer& ring, int tick);
    bool KeepWindow(sim::SimpleFrameBuffer& ring, int frameCount);

    float m_interpolationFactor = 0;
    int m_lastDataNumber = 0, m_lastSmoothCount = 0;
    float m_tickSeconds = 1 / 30.f;
    lockstep::EntityHandle m_placed; // the entity whose recorded poses are shown; none: too few poses yet
    SmoothUtil::ShownBetween m_between;
    EasedCorrection m_eased;
    MovementPrediction m_prediction;
    bool m_stands = false; // standing: the ring holds a window of equal poses
    Ref<Object> m_entityReal;
};

} // namespace client
