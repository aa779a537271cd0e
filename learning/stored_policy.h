#pragma once
#include "learning/behaviour.h"

// A trained policy as a decider, without Python or other libraries. It takes the mean of each continuous action and the
// most likely allowed choice of each branch. File format, with 4 bytes per number:
//     "PLCY", 1, length of the behaviour's name, the name, observations, continuous actions, branches, the size of each
//     branch, layers; then each layer's inputs, outputs, weights [outputs][inputs] and biases.
// ReLU activation between layers. The last layer's outputs are the continuous actions, then all choices.
namespace learning {

class StoredPolicy : public Decider {
  public:
    explicit StoredPolicy(const std::string& path); // DataError for an invalid file
    // DataError if the agents have other observations or actions.
    bool Decide(const std::string& behaviour, Table& table) override;
    void DecideOne(std::span<const float> seen, std::span<const uint8_t> mask, const Actions& actions);

    const std::string& BehaviourName() const { return m_name; }
    int Observations() const { return m_observations; }
    const ActionSpec& Spec() const { return m_spec; }

  private:
    struct Layer {
        int Inputs = 0, Outputs = 0;
        std::vector<float> Weights; // [inputs][outputs], so that the inner loop goes over the outputs
        std::vector<float> Biases;
    };
    std::string m_name;
    int m_observations = 0;
    ActionSpec m_spec;
    std::vector<Layer> m_layers;
    std::vector<float> m_in, m_out;
};

} // namespace learning
