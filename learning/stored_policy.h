#pragma once
#include "learning/behaviour.h"

// A policy that a trainer has stored, as a decider: no Python, no library. It takes the mean of each continuous action
// and the likeliest allowed choice of each branch. In the file, each number in 4 bytes:
//     "PLCY", 1, length of the behaviour's name, the name, observations, continuous actions, branches, the size of each
//     branch, layers; then each layer's inputs, outputs, weights [outputs][inputs] and biases.
// Between two layers what is below 0 becomes 0. The last layer gives the continuous actions, then all choices.
namespace learning {

class StoredPolicy : public Decider {
  public:
    explicit StoredPolicy(const std::string& path); // DataError for a file that is none
    bool Decide(const std::string& behaviour,
                Table& table) override; // DataError for agents that see or do other things
    void DecideOne(std::span<const float> seen, std::span<const uint8_t> mask, const Actions& actions);

    const std::string& BehaviourName() const { return m_name; }
    int Observations() const { return m_observations; }
    const ActionSpec& Spec() const { return m_spec; }

  private:
    struct Layer {
        int Inputs = 0, Outputs = 0;
        std::vector<float> Weights; // by input, so that the inner loop runs over the outputs
        std::vector<float> Biases;
    };
    std::string m_name;
    int m_observations = 0;
    ActionSpec m_spec;
    std::vector<Layer> m_layers;
    std::vector<float> m_in, m_out;
};

} // namespace learning
