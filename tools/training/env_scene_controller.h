#pragma once
#include <set>
#include <vector>

#include "learning/agent.h"
#include "sim/model/frame.h"

namespace training {

class DUVAgent;

struct TeamData {
    int TeamId = 0; // the squad's flag
    int Score = 0;  // in this round
    learning::AgentGroup Inst;
};

// The teams of a training battle: keeps their scores, gives out the rewards at the end of a round, and resets the
// battle for the next one.
class EnvSceneController {
  public:
    int ExpectStep = 10000; // steps; an earlier victory earns a higher reward
    int VictoryReward = 10;
    int RunStep = 0; // steps of all rounds so far
    // In the order of the squads when the first agent registered.
    const std::vector<TeamData>& Teams() const { return m_teams; }

    void Step() { ++RunStep; }                      // once per step of the agents
    void OnTrainReset(sim::Frame& frame, int code); // code: the team that won; 0: time ran out
    void EndRound(int code);                        // gives out the rewards without resetting the battle

    void RegisterAgent(sim::Frame& frame, DUVAgent& agent, int teamId);
    void UnregisterAgent(DUVAgent& agent, int teamId);
    void UpdateTeamScore(int teamId, int score);
    void ResetTeamScore(int teamId);
    const TeamData* TryGetTeam(int teamId);            // null: unknown, logged once per id
    const TeamData* TryGetEnemyTeam(int teamId) const; // the first team with another id

  private:
    TeamData* Find(int teamId);
    void UpdateGroupReward(TeamData& team, bool victory, bool interrupted);
    std::vector<TeamData> m_teams;
    std::set<int> m_unknown; // ids whose error was logged
    int m_lastReset = -1;    // tick of the last reset
};

} // namespace training
