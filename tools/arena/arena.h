#pragma once
#include <functional>
#include <random>

#include "learning/behaviour.h"
#include "tools/battle/local_battle.h"
#include "tools/training/duv_agent.h"
#include "tools/training/env_scene_controller.h"

// A battle for agents, without pictures and as fast as it goes. It is built once: a new episode takes a copy of its
// first frame, other seeds and other places. As many as wished fit in one program, stepped in turn:
//     Arena arena(behaviour, {.Level = 3});
//     for (;;) { arena.Advance(); behaviour.Step(); }
namespace training {

struct ArenaOptions {
    std::string Map = "Drill", Agent = "Training/Fighter";
    int Players = 2, Agents = 1, Team = 1; // the first players are agents, the rest bots; Team: players in one
    int Level = 1;                         // the bots' strength
    float Seconds = 30;                    // of an episode, which is cut off then
    bool Watches = false;                  // the agents only look on while bots play their characters
    int32_t Seed = 1;
};

// How a battle ended for an agent: its side was left alone, another one or none of the agents was, or time ran out. In
// the versus mode the dead come back, and when time runs out the scores decide.
enum class Outcome { Won, Lost, Cut };

class Arena {
  public:
    Arena(learning::Behaviour& behaviour, const ArenaOptions& options);
    ~Arena();

    void Advance(); // until each agent in play asks; past the end of an episode, into the next one
    void Restart(); // the next episode at once
    void SetSeed(int32_t seed) { m_random.seed(uint32_t(seed)); } // of the episodes that follow

    DUVAgent& Agent(int index);
    tools::LocalBattle& Battle() { return *m_battle; }
    std::function<void(int agent, Outcome outcome)> OnEnd;

  private:
    class Player;
    void Tick();
    bool IsOver(); // and tells everybody what it was worth
    bool IsDown(EntityHandle character) const;
    void Scatter(); // all characters, near enough to meet soon

    const ArenaOptions m_options;
    std::unique_ptr<tools::LocalBattle> m_battle;
    std::unique_ptr<sim::Frame> m_start;
    std::vector<EntityHandle> m_characters; // of all players
    std::mt19937 m_random;
    double m_now = 0; // seconds of this episode
    int m_ticks = 0;
    EnvSceneController m_scene;                     // gives the teams what a round is worth
    std::vector<std::unique_ptr<Player>> m_players; // the agents' ones
    bool m_hasSides = true;                         // somebody can win
    bool m_isVersus = false;
    bool m_wantsRestart = false;
};

} // namespace training
