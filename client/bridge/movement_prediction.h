#pragma once
#include "lockstep/frame/handles.h"
#include "lockstep/math/fixed.h"
#include "sim/model/core.h"

// Client-side prediction of the player's own character: moves it through the next ticks, from the last verified one,
// with the simulation's own movement code and the inputs polled since. The character responds at once on any network,
// and is mostly right when the verified ticks arrive.
namespace lockstep {
struct Pose3D;
}
namespace sim {
struct Movable;
}
namespace client {

class MovementPrediction {
  public:
    bool TurnsWithStick = true; // turns to the move direction at once, before the simulation turns it
    bool IsLogged = false;

    // Writes the predicted poses of this many ticks after the frame's into the entity's ring.
    void PredictPoses(sim::ThreadFrameView frame, lockstep::EntityHandle entity, const lockstep::Pose3D& pose,
                      int ticks);
    // Number of ticks to predict after the verified one: those with polled input, and two more, for which the stick's
    // current position is used. At least one.
    static int TicksPolled(int verifiedTick);

  private:
    lockstep::FixedNum PredictSpeed(sim::ThreadFrameView frame, lockstep::EntityHandle entity,
                                    const sim::Movable& movable);
    lockstep::FixedNum m_speed, m_lastSpeed; // walking speed in the last two verified ticks
    int m_speedTick = 0;
};

} // namespace client
