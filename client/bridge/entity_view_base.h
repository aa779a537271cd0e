#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "lockstep/frame/handles.h"

// The scene object that stands for one entity of the simulation. The sync of views makes it, binds it and takes it
// away.
namespace lockstep {
class SimGame;
}
namespace client {

using namespace engine;
using lockstep::AssetId, lockstep::SimGame;

class EntityViewBase : public Component {
  public:
    lockstep::EntityHandle EntityHandle;
    AssetId Asset;               // of its view template; invalid: it was placed in the map
    bool ManualDisposal = false; // the sync leaves it alone when the entity goes

    // Once per view update. The base shows the verified pose, moving evenly between ticks.
    virtual void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation);
    // Writes a pose to the object; the errors are what a correction still has to take back.
    virtual void Apply(glm::vec3 position, glm::quat rotation, glm::vec3 error, glm::quat errorRotation);
    void SetTargetPosition(glm::vec3 position, bool atOnce);

  protected:
    glm::vec3 m_target{0};

  private:
    int m_tick = 0;
    glm::vec3 m_from{0}, m_to{0};
    glm::quat m_fromRotation{1, 0, 0, 0}, m_toRotation{1, 0, 0, 0};
};

} // namespace client
