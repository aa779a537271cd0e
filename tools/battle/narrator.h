#pragma once
#include <string>
#include <string_view>

#include "tools/battle/local_battle.h"

namespace tools {

// Shows a battle to a person: a line when something happens, and one every ten seconds of it.
class Narrator {
  public:
    explicit Narrator(LocalBattle& battle) : m_battle(battle) {}
    void Hear(const lockstep::SimEventBase& event);
    void Tick();

  private:
    void Say(const std::string& line);
    std::string Monsters(); // how many of each kind are there
    std::string Name(lockstep::EntityHandle entity);

    LocalBattle& m_battle;
    std::string_view m_status;
};

} // namespace tools
