#pragma once
#include <map>
#include <string>
#include <string_view>

#include "tools/battle/local_battle.h"

namespace tools {

// Prints a battle as text: a line for each kill and change of status, and a summary every ten seconds.
class Narrator {
  public:
    explicit Narrator(LocalBattle& battle) : m_battle(battle) {}
    void OnEvent(const lockstep::SimEventBase& event);
    void Tick();

  private:
    void Print(const std::string& line);
    std::string Monsters(); // living NPCs, counted by kind
    void CountBuffs();
    static std::string Listed(const std::map<std::string, int>& counts); // ", 3 x Dock crab, 1 x Marsh hound"
    std::string Name(lockstep::EntityHandle entity);

    LocalBattle& m_battle;
    std::string_view m_status;
    std::map<std::string, int> m_buffs; // how often each buff was applied, by name
};

} // namespace tools
