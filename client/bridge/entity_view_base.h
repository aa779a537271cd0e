#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "lockstep/frame/handles.h"

// The scene object that shows one entity of the simulation. EntityViewSync creates, binds and removes it.
namespace lockstep {
class SimGame;
}
namespace client {

using lockstep::AssetId, lockstep::SimGame;

class EntityViewBase : public engine::Component {
  public:
    lockstep::EntityHandle EntityHandle;
    AssetId Asset;               // its view template; invalid: the view is a part of the map
    bool ManualDisposal = false; // EntityViewSync doesn't remove it with its entity

    // Called at each view update. The base class interpolates the verified pose between ticks.
    virtual void Place(SimGame& game, bool interpolatePosition, bool interpolateRotation);
    // Sets the object's pose; the errors are those of a prediction, as far as they haven't faded out.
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
