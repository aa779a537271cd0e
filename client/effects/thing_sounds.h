#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "lockstep/frame/handles.h"

namespace sim {
class Frame;
} // namespace sim
namespace client {

// Things that are picked up, thrown and fall from the sky, and what players say by signs.
class ThingSounds {
  public:
    void Listen(const void* owner); // until its events are unsubscribed
    void HearDrops();               // each frame
    void HearThrown(sim::Frame& frame);

  private:
    struct Landing {
        float Left; // seconds
        glm::vec3 Place;
    };
    std::vector<Landing> m_landings;
    std::vector<lockstep::EntityHandle> m_flying; // thrown, not landed
};

} // namespace client
