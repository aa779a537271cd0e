#pragma once
#include <memory>
#include <ostream>
#include <string>

#include "learning/spaces.h"

// Records observations and actions for imitation learning. File format, with 4 bytes per number:
//     "DEMO", 1, length of the name, the name, observations, continuous actions, branches, the size of each branch;
//     then for each decision: the observations, the continuous and the discrete actions, the reward until the next
//     decision, and whether the episode ended on it (Ending).
namespace learning {

enum class Ending : int32_t;

class DemonstrationWriter {
  public:
    DemonstrationWriter(std::unique_ptr<std::ostream> stream, std::string name)
        : m_stream(std::move(stream)), m_name(std::move(name)) {}
    ~DemonstrationWriter() { Close(); }
    void Initialize(int observations, const ActionSpec& spec);
    void Decision(std::span<const float> seen, const Actions& actions);
    void Reward(float reward); // received since the last decision
    void End(float reward, Ending ending);
    bool Close(); // false: writing failed
    int Steps() const { return m_steps; }

  private:
    void Flush();
    std::unique_ptr<std::ostream> m_stream;
    std::string m_name;
    int m_observations = -1; // -1: the header isn't written yet
    int m_steps = 0;
    std::vector<float> m_seen; // observations of the last decision, written once its reward is known; empty: none
    std::vector<float> m_continuous;
    std::vector<int32_t> m_discrete;
    float m_reward = 0;
    int32_t m_end = 0;
};

} // namespace learning
