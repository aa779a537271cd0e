#pragma once
#include <string>

#include "learning/agent.h"
#include "tools/training/body.h"

namespace training {

class DUVAgent;

// Base class of the sensors of a character. Holds the latest observations.
class BattleSensor : public learning::Sensor {
  public:
    BattleSensor(DUVAgent& agent, std::string name) : m_agent(agent), m_name(std::move(name)) {}
    int Size() const override { return int(m_observations.size()); }
    int Write(learning::ObservationWriter& writer) override {
        writer.AddList(m_observations);
        return Size();
    }
    std::string_view Name() const override { return m_name; }
    virtual void OnNewBattle() { Clear(); }
    std::span<const float> Observations() const { return m_observations; }

  protected:
    sim::Frame* Frame() const;                        // null: no battle, or the character doesn't exist
    std::string LogMark(std::string_view what) const; // "[AITraining][Entity_7] MoveSensor: "
    void Clear() { std::fill(m_observations.begin(), m_observations.end(), 0.0f); }

    DUVAgent& m_agent;
    std::string m_name;
    std::vector<float> m_observations;
};

} // namespace training
