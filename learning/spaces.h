#pragma once
#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "common/errors.h"

// Observations and actions of agents, as numbers.
namespace learning {

// An action space: continuous values from -1 to 1, and branches with one discrete choice each.
struct ActionSpec {
    int Continuous = 0;
    std::vector<int> Branches;

    int Choices() const { // in all branches
        int sum = 0;
        for (int size : Branches) sum += size;
        return sum;
    }
    static ActionSpec Combine(std::span<const ActionSpec> specs) { // concatenates them
        ActionSpec all;
        for (const ActionSpec& spec : specs) {
            all.Continuous += spec.Continuous;
            all.Branches.insert(all.Branches.end(), spec.Branches.begin(), spec.Branches.end());
        }
        return all;
    }
    bool operator==(const ActionSpec&) const = default;
};

struct Actions {
    std::span<float> Continuous; // values from a heuristic aren't clamped to -1..1
    std::span<int32_t> Discrete;
};

// Allowed discrete actions, one byte for each choice of each branch. Initially all are allowed.
class ActionMask {
  public:
    ActionMask(std::span<const int> branches, std::span<uint8_t> allowed) : m_branches(branches), m_allowed(allowed) {}
    void Set(int branch, int action, bool allowed) { m_allowed[At(branch, action)] = allowed; }
    bool IsAllowed(int branch, int action) const { return m_allowed[At(branch, action)]; }

  private:
    size_t At(int branch, int action) const {
        if (branch < 0 || size_t(branch) >= m_branches.size() || action < 0 || action >= m_branches[size_t(branch)])
            throw common::ArgumentOutOfRangeError("action");
        for (int i = 0; i < branch; ++i) action += m_branches[size_t(i)];
        return size_t(action);
    }
    std::span<const int> m_branches;
    std::span<uint8_t> m_allowed;
};

class ObservationWriter {
  public:
    explicit ObservationWriter(std::span<float> to) : m_to(to) {}
    void AddList(std::span<const float> values, int offset = 0) {
        if (size_t(offset) + values.size() > m_to.size()) throw common::ArgumentOutOfRangeError("offset");
        std::copy(values.begin(), values.end(), m_to.begin() + offset);
    }

  private:
    std::span<float> m_to;
};

} // namespace learning
