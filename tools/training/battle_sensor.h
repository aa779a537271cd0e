#pragma once
#include <string>

#include "learning/agent.h"
#include "tools/training/body.h"

namespace training {

class DUVAgent;

// What all sensors of a character share: the numbers that they last saw, under a name.
class BattleSensor : public learning::Sensor {
  public:
    BattleSensor(DUVAgent& agent, std::string name) : m_agent(agent), m_name(std::move(name)) {}
    int Size() const override { return int(m_observations.size()); }
    int Write(learning::ObservationWriter& writer) override { return writer.AddList(m_observations), Size(); }
    std::string_view Name() const override { return m_name; }
    virtual void Forget() { Clear(); } // another battle begins
    std::span<const float> Observations() const { return m_observations; }

  protected:
    sim::Frame* Frame() const;                        // null: there is nothing to see, the character isn't there
    std::string LogMark(std::string_view what) const; // "[AITraining][Entity_7] MoveSensor: "
    void Clear() { std::fill(m_observations.begin(), m_observations.end(), 0.0f); }

    DUVAgent& m_agent;
    std::string m_name;
    std::vector<float> m_observations;
};

} // namespace training
