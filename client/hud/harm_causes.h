#pragma once
#include <optional>
#include <vector>

#include "client/bridge/entity_view_base.h"

// What hurts somebody, and from where it comes. Bombs, traps and guns that somebody has set up do it in his name; they
// may be gone when one feels them, so the last ones are remembered.
namespace engine {
struct Sprite;
} // namespace engine
namespace sim {
class EventAvatarPropertyChange;
class Frame;
} // namespace sim
namespace client {

struct HarmCause {
    const engine::Sprite* Picture = nullptr;
    lockstep::EntityHandle Source;
    std::optional<glm::vec3> Place; // none: where the source stands
    bool HasSide = true;            // false: he stands in it, or it clings to him
};

class HarmCauses {
  public:
    void Remember(sim::Frame& frame); // each frame
    void Forget() { m_things.clear(); }
    HarmCause Find(sim::Frame& frame, const sim::EventAvatarPropertyChange& harm, glm::vec3 victim) const;

  private:
    struct Thing {
        lockstep::EntityHandle Entity, Initiator;
        int32_t PropId; // what was thrown; 0: set up by his ability
        glm::vec3 Place;
        float Left; // seconds that it is remembered
    };
    void Remember(lockstep::EntityHandle entity, lockstep::EntityHandle initiator, int32_t propId);
    const Thing* Nearest(lockstep::EntityHandle initiator, bool isThrown, glm::vec3 place) const;
    std::vector<Thing> m_things;
};

} // namespace client
