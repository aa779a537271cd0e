#pragma once
#include "learning/agent.h"

// A behaviour: agents with the same sensors and actuators, and the decider that chooses their actions:
//     Behaviour behaviour("Fighter");
//     behaviour.SetDecider(TrainerLink::Connect(5004));      // or a StoredPolicy; none: the actuators' heuristic
//     ...agents are enabled, and request decisions...
//     behaviour.Step();
namespace learning {

// Observations, rewards and allowed actions of all agents, one row each, so that all decisions are made in one batch.
struct Table {
    int Rows = 0, Observations = 0;
    ActionSpec Spec;
    std::vector<float> Seen;  // [rows][observations]
    std::vector<float> Final; // [rows][observations]: last observation of an episode that ended since the last decision
    std::vector<float> Reward; // since the last decision, or up to the end of the episode
    std::vector<int32_t> End;  // how an episode ended since the last decision (Ending)
    std::vector<int32_t> Asks; // 1: the agent requests a decision
    std::vector<uint8_t> Mask; // [rows][choices]; 0: not allowed
    // Set by the decider.
    std::vector<float> Continuous; // [rows][continuous]
    std::vector<int32_t> Discrete; // [rows][branches]

    void Resize(int rows, int observations, const ActionSpec& spec); // keeps the values if only `rows` changes
    std::span<float> ObservationsOf(int row) { return Part(Seen, row, size_t(Observations)); }
    std::span<float> FinalOf(int row) { return Part(Final, row, size_t(Observations)); }
    std::span<uint8_t> MaskOf(int row) { return Part(Mask, row, size_t(Spec.Choices())); }
    Actions ActionsOf(int row) {
        return {Part(Continuous, row, size_t(Spec.Continuous)), Part(Discrete, row, Spec.Branches.size())};
    }

  private:
    template <class T>
    static std::span<T> Part(std::vector<T>& of, int row, size_t size) {
        return {of.data() + size_t(row) * size, size};
    }
};

class Decider {
  public:
    virtual ~Decider() = default;
    // Sets the actions of every row that requests a decision. False: no decision yet, the requests stay.
    virtual bool Decide(const std::string& behaviour, Table& table) = 0;
    virtual bool IsOpen() const { return true; } // false: closed for good
    virtual bool IsTrainer() const { return false; }
};

class Behaviour {
  public:
    explicit Behaviour(std::string name) : m_name(std::move(name)) {}
    const std::string& Name() const { return m_name; }
    void SetDecider(std::shared_ptr<Decider> decider) { m_decider = std::move(decider); }
    bool HasTrainer() const { return m_decider && m_decider->IsTrainer() && m_decider->IsOpen(); }
    bool Step(); // decides for all agents that requested it; false: none did, or the decider hasn't decided yet
    Table& Rows() { return m_table; }

  private:
    friend class Agent;
    void ResizeTable(); // to the agents' observations and actions
    std::string m_name;
    Table m_table;
    std::vector<Agent*> m_agents; // by row; null: free
    std::shared_ptr<Decider> m_decider;
};

} // namespace learning
