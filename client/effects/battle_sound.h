#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "engine/scene/component.h"

// What one hears of a battle beyond what weapons, effects and things on the map play by themselves (their templates
// name it): hits, kills, steps, what is thrown and picked up, the course of the battle.
namespace sim {
class Frame;
} // namespace sim
namespace client {

class BattleSound : public engine::Component {
  public:
    float stepLength = 1.7f, monsterStepLength = 1.2f; // units from one step to the next
    float monsterRange = 10;                           // from here on one hears what a monster thinks of it

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    struct Heard { // what was last known of somebody
        lockstep::EntityHandle Entity;
        glm::vec3 Place{0};
        float Way = 0; // since the last step
        static constexpr int32_t Unseen = -1;
        int32_t CastTick = Unseen; // of his ability
        bool IsNear = false;       // a monster
        bool IsFlying = false;     // thrown
    };
    struct Landing {
        float Left; // seconds
        glm::vec3 Place;
    };
    void ListenToFights();
    void ListenToThings();
    void ListenToModes();
    Heard& HeardOf(lockstep::EntityHandle entity);
    void HearPhases(sim::Frame& frame);
    void HearPlayers(sim::Frame& frame);
    void HearMonsters(sim::Frame& frame);
    void HearThrown(sim::Frame& frame);
    bool HasStepped(Heard& heard, float length); // has gone one more step
    void TellPlace();

    std::vector<Heard> m_heard; // by entity index
    std::vector<Landing> m_landings;
    int32_t m_second = 0, m_teams = 0; // of the countdown; that are left
    bool m_isShrinking = false, m_isInside = false, m_isTold = false, m_isAbilityReady = true;
};

} // namespace client
