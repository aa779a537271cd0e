#pragma once
#include "client/effects/creature_sounds.h"
#include "client/effects/thing_sounds.h"
#include "engine/scene/component.h"

namespace client {

// What one hears of a battle beyond what weapons, effects and things on the map play by themselves (their templates
// name it). Which sound belongs to what stands in BattleSoundConfig. Here: the course of the battle.
class BattleSound : public engine::Component {
  public:
    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void ListenToCourse();
    void ListenToModes();
    void HearCourse(sim::Frame& frame);
    void TellPlace();

    CreatureSounds m_creatures;
    ThingSounds m_things;
    int32_t m_second = 0, m_teams = 0; // of the countdown; that are left
    bool m_isShrinking = false, m_isTold = false;
};

} // namespace client
