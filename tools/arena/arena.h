#pragma once
#include <functional>
#include <random>

#include "learning/behaviour.h"
#include "tools/battle/local_battle.h"
#include "tools/training/duv_agent.h"
#include "tools/training/env_scene_controller.h"

// A headless battle for agents, at full speed. A new episode restores a copy of the first frame with new random seeds
// and positions. One process can hold many, stepped in turn:
//     Arena arena(behaviour, {.Level = 3});
//     for (;;) { arena.Advance(); behaviour.Step(); }
namespace training {

struct ArenaOptions {
    std::string Map = "Drill", Agent = "Training/Fighter";
    int Players = 2, Agents = 1, Team = 1; // the first Agents of all Players, the rest are bots; Team: players per team
    int Level = 1;                         // the bots' strength
    float Seconds = 30;                    // time limit of an episode
    bool Watches = false;                  // bots play the agents' characters, whose actions can be recorded
    int32_t Seed = 1;
};

// The result of an episode for an agent. Won: only its team is alive. Lost: only another team is alive, or no agent is.
// Cut: time ran out. In the versus mode characters respawn, and the scores decide when time runs out.
enum class Outcome { Won, Lost, Cut };

class Arena {
  public:
    Arena(learning::Behaviour& behaviour, const ArenaOptions& options);
    ~Arena();

    void Advance(); // until every living agent requests a decision; starts the next episode when one ends
    void Restart(); // starts the next episode
    void SetSeed(int32_t seed) { m_random.seed(uint32_t(seed)); } // for the following episodes

    DUVAgent& Agent(int index);
    tools::LocalBattle& Battle() { return *m_battle; }
    std::function<void(int agent, Outcome outcome)> OnEnd;

  private:
    class Player;
    void Tick();
    bool IsOver(); // if so, gives out the final rewards
    bool IsDown(EntityHandle character) const;
    void Scatter(); // moves all characters to random places, near enough to meet soon

    const ArenaOptions m_options;
    std::unique_ptr<tools::LocalBattle> m_battle;
    std::unique_ptr<sim::Frame> m_start;
    std::vector<EntityHandle> m_characters; // of all players
    std::mt19937 m_random;
    double m_now = 0; // seconds of this episode
    int m_ticks = 0;
    EnvSceneController m_scene;                     // the teams' scores and rewards
    std::vector<std::unique_ptr<Player>> m_players; // those with agents
    bool m_hasSides = true;                         // there are several teams, so one can win
    bool m_isVersus = false;
    bool m_wantsRestart = false;
};

} // namespace training
