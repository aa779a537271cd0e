#pragma once
#include <memory>
#include <ostream>
#include <string>

#include "learning/spaces.h"

// Writes down what somebody saw and did, for a trainer to learn from. In the file, each number in 4 bytes:
//     "DEMO", 1, length of the name, the name, observations, continuous actions, branches, the size of each branch;
//     then for each decision: what was seen, the continuous and the discrete actions, the reward until the next one,
//     and whether the episode ended on it (Ending).
namespace learning {

enum class Ending : int32_t;

class DemonstrationWriter {
  public:
    DemonstrationWriter(std::unique_ptr<std::ostream> stream, std::string name)
        : m_stream(std::move(stream)), m_name(std::move(name)) {}
    ~DemonstrationWriter() { Close(); }
    void Initialize(int observations, const ActionSpec& spec);
    void Decision(std::span<const float> seen, const Actions& actions);
    void Reward(float reward); // earned since the last decision
    void End(float reward, Ending ending);
    bool Close(); // false: not all of it could be written
    int Steps() const { return m_steps; }

  private:
    void Flush();
    std::unique_ptr<std::ostream> m_stream;
    std::string m_name;
    int m_observations = -1; // the header is written
    int m_steps = 0;
    std::vector<float> m_seen; // of the decision whose reward isn't known yet; empty: none
    std::vector<float> m_continuous;
    std::vector<int32_t> m_discrete;
    float m_reward = 0;
    int32_t m_end = 0;
};

} // namespace learning
