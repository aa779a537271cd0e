#pragma once
#include <set>
#include <vector>

#include "learning/agent.h"
#include "sim/model/frame.h"

namespace training {

class DUVAgent;

struct TeamData {
    int TeamId = 0; // the squad's flag
    int Score = 0;  // of this round
    learning::AgentGroup Inst;
};

// Looks after the teams of one training battle: their scores, what a round is worth to them, and the next round, for
// which the battle is set back in place.
class EnvSceneController {
  public:
    int ExpectStep = 10000; // of a round; a quicker victory is worth more
    int VictoryReward = 10;
    int RunStep = 0; // of all rounds
    const std::vector<TeamData>& Teams() const {
        return m_teams;
    } // in the order of the squads at the first registration

    void Step() { ++RunStep; }                      // as the agents
    void OnTrainReset(sim::Frame& frame, int code); // code: the team that has won; 0: time ran out
    void EndRound(int code);                        // only what it means to the agents

    void RegisterAgent(sim::Frame& frame, DUVAgent& agent, int teamId);
    void UnregisterAgent(DUVAgent& agent, int teamId);
    void UpdateTeamScore(int teamId, int score);
    void ResetTeamScore(int teamId);
    const TeamData* TryGetTeam(int teamId);            // null: none, which is logged the first time
    const TeamData* TryGetEnemyTeam(int teamId) const; // the first other one

  private:
    TeamData* Find(int teamId);
    void UpdateGroupReward(TeamData& team, bool victory, bool interrupted);
    std::vector<TeamData> m_teams;
    std::set<int> m_unknown; // asked for in vain
    int m_lastReset = -1;    // the tick
};

} // namespace training
