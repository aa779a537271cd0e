#pragma once
#include <glm/vec2.hpp>
#include <vector>

#include "lockstep/frame/handles.h"

// Aim assistance for touch players on the attack stick.
namespace sim {
class Frame;
struct WeaponData;
} // namespace sim
namespace client {

class Joystick;

// Turns the aim to an enemy near it while the finger rests.
class DragAssist {
  public:
    void Begin(glm::vec2 at); // position of the finger
    void End() { m_target = {}; }
    // Returns the corrected axis. Moves the stick's base instead of the thumb, which stays under the finger.
    glm::vec2 Turn(sim::Frame& frame, lockstep::EntityHandle shooter, const sim::WeaponData* weapon, Joystick& stick,
                   glm::vec2 axis);
    lockstep::EntityHandle Target() const { return m_target; }

  private:
    glm::vec2 Toward(sim::Frame& frame, lockstep::EntityHandle shooter, const sim::WeaponData& weapon, Joystick& stick,
                     glm::vec2 axis);
    glm::vec2 m_restsAt{0}, m_axis{0};
    int m_restsSince = 0; // tick
    lockstep::EntityHandle m_target;
};

// Finds the intended direction of a shot that fires on release, as fingers slip while they lift.
class SlipGuard {
  public:
    void Clear() { m_directions.clear(); }
    // kept: number of directions stored beside the newest one. Turns above intendedDegrees count as intended.
    glm::vec2 Intended(glm::vec2 newest, int kept, float intendedDegrees);

  private:
    std::vector<glm::vec2> m_directions;
};

} // namespace client
