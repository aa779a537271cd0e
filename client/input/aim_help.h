#pragma once
#include <glm/vec2.hpp>
#include <vector>

#include "lockstep/frame/handles.h"

// What helps a finger on the attack stick to aim.
namespace sim {
class Frame;
struct WeaponData;
} // namespace sim
namespace client {

class Joystick;

// While the finger rests, the aim turns to an enemy near it.
class DragAssist {
  public:
    void Begin(glm::vec2 at); // the finger
    void End() { m_target = {}; }
    // The axis with the help that it gets. The stick's base moves instead of the thumb.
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

// The direction that was meant by a shot on release: a finger slips while it lifts.
class SlipGuard {
  public:
    void Clear() { m_directions.clear(); }
    // kept: directions beside the newest one; turns above so many degrees are meant.
    glm::vec2 Meant(glm::vec2 newest, int kept, float meantDegrees);

  private:
    std::vector<glm::vec2> m_directions;
};

} // namespace client
