#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "lockstep/frame/handles.h"

namespace sim {
class Frame;
} // namespace sim
namespace client {

// Steps, abilities and voices of heroes and monsters: what one hears by looking at them in every frame.
class CreatureSounds {
  public:
    void HearListener(sim::Frame& frame); // what only he hears of himself
    void HearPlayers(sim::Frame& frame);
    void HearMonsters(sim::Frame& frame);

  private:
    struct Heard { // what was last known of somebody
        lockstep::EntityHandle Entity;
        glm::vec3 Place{0};
        float Way = 0; // since the last step
        static constexpr int32_t Unseen = -1;
        int32_t CastTick = Unseen;         // of his ability
        bool IsNew = true, IsNear = false; // of a monster
    };
    Heard& HeardOf(lockstep::EntityHandle entity);
    static bool HasStepped(Heard& heard, float length); // has gone one more step

    std::vector<Heard> m_heard; // by entity index
    bool m_isInside = false, m_isAbilityReady = true;
};

} // namespace client
