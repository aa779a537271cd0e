#pragma once
#include "client/bridge/eased_correction.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/smooth_util.h"
#include "client/bridge/walk_ahead.h"
#include "engine/reflect/class_info.h"

// The view of an entity that moves: goes evenly through the poses that the simulation notes for each tick. The own
// character doesn't wait for them: its next ticks are walked ahead here, so that it answers at once.
namespace client {

class DUVEntityView : public EntityViewBase {
  public:
    // Of the template.
    bool showOriginalInfo = false, showDebugInfo = false;
    int cacheFrameCount = 1;      // the window of poses is two longer
    int smoothDelayFrame = 0;     // newest poses left out
    float threshold = 2;          // poses beyond the window before it hurries,
    float acceleration = 50;      // by so many thousandths for each
    float translateThreshold = 2; // a longer step is a jump
    int localSimulateFrame = 0;   // ticks that the own character is walked ahead at most, as far as inputs were polled
    bool turnsWithStick = true;   // the own character faces where it goes at once, not when the simulation says so

    static constexpr int CacheMinFrame = 2, SIMULATE_FRAME_COUNT = 20;

    float SmoothMoveSpeed = 0; // how fast it is seen to go, in units a second
    bool NeedDeactive = false; // was dropped and will be switched off soon
    int SmoothFrameCount() const { return cacheFrameCount + CacheMinFrame; }
    void SyncSmoothParam(SmoothParam& param) const;
    glm::vec3 Eased() const { return m_eased.Left; } // what a correction still has to take back
    double ShownTime() const;                        // in ticks

    void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) override;
    void Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) override;
    void OnEnable() override;
    void OnDisable() override;

    // The steps of Place.
    void LocalSimulatePredicted(sim::ThreadFrameView frame, const lockstep::Pose3D& pose);
    bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, int frameCount, float speed);

  private:
    void BeginAnew();
    void JumpTo(lockstep::FixedVector3 point);
    void ShowOriginal(const lockstep::Pose3D& pose);
    bool IsWalkedAhead() const;
    static bool WaitsForPoses(sim::SimpleFrameBuffer& ring, int tick);
    bool KeepWindow(sim::SimpleFrameBuffer& ring, int frameCount);

    float m_interpolationFactor = 0;
    int m_lastDataNumber = 0, m_lastSmoothCount = 0;
    float m_tickSeconds = 1 / 30.f;
    lockstep::EntityHandle m_placed; // whom it shows from the ring; none: the ring has too few poses yet
    SmoothUtil::ShownBetween m_between;
    EasedCorrection m_eased;
    WalkAhead m_ahead;
    bool m_stands = false; // the ring holds a window of equal poses
    Ref<Object> m_entityReal;
};

} // namespace client
