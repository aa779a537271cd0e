#pragma once
#include "lockstep/frame/handles.h"
#include "lockstep/math/fixed.h"
#include "sim/model/core.h"

// The next ticks of the player's own hero: walked from the last one that all agree on, by the simulation's own
// controller and what the sticks have said since. He answers at once on any network, and the real ticks, when they
// come, mostly find him where he is.
namespace lockstep {
struct Pose3D;
}
namespace sim {
struct Movable;
}
namespace client {

class WalkAhead {
  public:
    bool TurnsWithStick = true; // he faces where he goes at once, not when the simulation says so
    bool IsLogged = false;

    // Writes the poses of so many ticks after the frame's into the entity's ring.
    void Note(sim::ThreadFrameView frame, lockstep::EntityHandle entity, const lockstep::Pose3D& pose, int ticks);
    static int TicksPolled(int verifiedTick); // as far as the player has already steered: further would be guessing

  private:
    lockstep::FixedNum SpeedAhead(sim::ThreadFrameView frame, lockstep::EntityHandle entity,
                                  const sim::Movable& movable);
    lockstep::FixedNum m_speed, m_lastSpeed; // that he walks with, after the last two verified ticks
    int m_speedTick = 0;
};

} // namespace client
