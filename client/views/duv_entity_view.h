#pragma once
#include "client/bridge/entity_view_base.h"
#include "engine/reflect/class_info.h"
#include "sim/runtime/simple_frame.h"

// The view of an entity that moves: goes evenly through the poses that the simulation notes for each tick. The own
// character doesn't wait for them: its next ticks are walked ahead here, so that it answers at once.
namespace client {

struct SmoothParam;

class DUVEntityView : public EntityViewBase {
  public:
    // Of the template.
    bool showOriginalInfo = false, showDebugInfo = false;
    int cacheFrameCount = 1;      // the window of poses is two longer
    int smoothDelayFrame = 0;     // newest poses left out
    float threshold = 2;          // poses beyond the window before it hurries
    float acceleration = 50;      // by so many thousandths for each
    float translateThreshold = 2; // a longer step is a jump
    int localSimulateFrame = 10;  // 0: the own character isn't walked ahead. Else as far as inputs were polled
    bool turnsWithStick = true;   // else the own character turns when the simulation says so

    static constexpr int CacheMinFrame = 2, SIMULATE_FRAME_COUNT = 20;

    float SmoothMoveSpeed = 0; // how fast it was last seen to go, in units a second
    bool NeedDeactive = false; // was dropped and will be switched off soon
    int SmoothFrameCount() const { return cacheFrameCount + 2; }
    void SyncSmoothParam(SmoothParam& param) const;
    int ShownTick() const { return m_lastDataNumber; }
    glm::vec3 Eased() const { return m_eased; } // what a correction still has to take back

    void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation) override;
    void Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation) override;
    void OnEnable() override;
    void OnDisable() override;

    // Its steps.
    void LocalSimulatePredicted(sim::ThreadFrameView frame, const lockstep::Pose3D& pose);
    bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, int frameCount, float speed);

  private:
    void JumpTo(lockstep::FixedVector3 point);
    void NoteCorrection(sim::SimpleFrameBuffer& ring);
    void ShowOriginal(const lockstep::Pose3D& pose);

    float m_factor = 0;
    int m_lastDataNumber = 0, m_lastSmoothCount = 0;
    float m_tickSeconds = 1 / 30.f;
    sim::SimpleFrame m_from, m_to; // what was last shown lay between these,
    float m_part = 0;              // so far from the first
    bool m_hasJumped = true;
    glm::vec3 m_eased{0};
    Ref<Object> m_entityReal;
};

} // namespace client
