#pragma once
#include "learning/agent.h"

// All agents that think alike, and who thinks for them:
//     Behaviour behaviour("Fighter");
//     behaviour.SetDecider(TrainerLink::Connect(5004));      // or a StoredPolicy; none: the actuators' heuristic
//     ...agents are enabled, each step some of them ask...
//     behaviour.Step();
namespace learning {

// What agents see, got and may do, a row for each: everybody who asks is decided in one go.
struct Table {
    int Rows = 0, Observations = 0;
    ActionSpec Spec;
    std::vector<float> Seen;   // [rows][observations]
    std::vector<float> Final;  // [rows][observations]: the last view of an episode that ended since the last decision
    std::vector<float> Reward; // since the last decision; of an ended episode, up to its end
    std::vector<int32_t> End;  // Ending, since the last decision
    std::vector<int32_t> Asks; // whether the row is to be decided
    std::vector<uint8_t> Mask; // [rows][choices]
    // The answers.
    std::vector<float> Continuous; // [rows][continuous]
    std::vector<int32_t> Discrete; // [rows][branches]

    void Resize(int rows, int observations, const ActionSpec& spec); // what the rows held stays when only rows change
    std::span<float> SeenBy(int row) { return Part(Seen, row, size_t(Observations)); }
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
    // Fills in the actions of every row that asks. False: not this time; whoever asked asks on.
    virtual bool Decide(const std::string& behaviour, Table& table) = 0;
    virtual bool IsOpen() const { return true; } // false: it will never decide again
    virtual bool IsTrainer() const { return false; }
};

class Behaviour {
  public:
    explicit Behaviour(std::string name) : m_name(std::move(name)) {}
    const std::string& Name() const { return m_name; }
    void SetDecider(std::shared_ptr<Decider> decider) { m_decider = std::move(decider); }
    bool HasTrainer() const { return m_decider && m_decider->IsTrainer() && m_decider->IsOpen(); }
    bool Step(); // decides for all who asked; false: nobody did, or the decider doesn't yet
    Table& Rows() { return m_table; }

  private:
    friend class Agent;
    void Fit(); // the table to what its agents see and do
    std::string m_name;
    Table m_table;
    std::vector<Agent*> m_agents; // by row; null: free
    std::shared_ptr<Decider> m_decider;
};

} // namespace learning
