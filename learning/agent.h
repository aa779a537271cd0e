#pragma once
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "learning/spaces.h"

// Reinforcement learning agents. An agent requests a decision; the next Step of its behaviour reads its sensors,
// chooses actions and passes them to its actuators. Independent of the game.
namespace learning {

class Behaviour;
class DemonstrationWriter;

class Sensor {
  public:
    virtual ~Sensor() = default;
    virtual int Size() const = 0;                     // number of floats; may change between two decisions
    virtual int Write(ObservationWriter& writer) = 0; // returns the number of floats
    virtual void Update() {}                          // called before each decision
    virtual void Reset() {}                           // called after each episode
    virtual std::string_view Name() const = 0;
};

// Stacks the last observations of another sensor, oldest first. Missing ones are zeros.
class StackingSensor : public Sensor {
  public:
    StackingSensor(std::unique_ptr<Sensor> sensor, int count) : m_sensor(std::move(sensor)), m_count(count) {}
    int Size() const override { return m_sensor->Size() * m_count; }
    int Write(ObservationWriter& writer) override;
    void Update() override { m_sensor->Update(); }
    void Reset() override;
    std::string_view Name() const override { return m_sensor->Name(); }

  private:
    std::unique_ptr<Sensor> m_sensor;
    int m_count;
    std::vector<float> m_past;
};

class Actuator {
  public:
    virtual ~Actuator() = default;
    virtual const ActionSpec& Spec() const = 0;
    virtual std::string_view Name() const = 0;
    virtual void ResetData() {} // called after each episode
    virtual void Receive(const Actions& actions) = 0;
    virtual void WriteMask(ActionMask&) {}
    virtual void Heuristic(const Actions&) {} // fills in the actions if the behaviour has no decider
};

enum class Ending : int32_t { None, Ended, Interrupted };

class Agent {
  public:
    explicit Agent(Behaviour& behaviour) : m_behaviour(&behaviour) {}
    virtual ~Agent();
    Agent(const Agent&) = delete;
    Agent& operator=(const Agent&) = delete;

    // Starts an episode. The first call also initializes the agent and creates its sensors and actuators.
    void Enable();
    void Disable();
    bool IsEnabled() const { return m_row >= 0; }

    void AddReward(float reward) { m_reward += reward; }
    void EndEpisode() { Finish(Ending::Ended); }
    void EpisodeInterrupted() { Finish(Ending::Interrupted); } // truncated: trainers add the value of the last state
    void RequestDecision() { m_asks = m_row >= 0; }
    bool IsAsking() const { return m_asks; }
    void CountStep(); // call once per step if MaxStep is set
    int MaxStep = 0;  // steps after which the episode is interrupted; 0: no limit

    std::set<DemonstrationWriter*> DemonstrationWriters; // record each decision

    Behaviour& OwnBehaviour() const { return *m_behaviour; }
    int Row() const { return m_row; } // row in the behaviour's table; -1: not enabled
    std::span<const std::unique_ptr<Sensor>> Sensors() const { return m_sensors; }
    int ObservationCount() const;
    ActionSpec Spec() const; // combined from all actuators

  protected:
    virtual void Initialize() {}
    virtual std::vector<std::unique_ptr<Sensor>> CreateSensors() = 0;
    virtual std::vector<std::unique_ptr<Actuator>> CreateActuators() = 0;
    virtual void OnEpisodeBegin() {}

  private:
    friend class Behaviour;
    void Finish(Ending ending);
    void WriteObservations(std::span<float> to);
    void Act(const Actions& chosen, bool isHeuristic);
    template <class Fn>
    void ForEachActuator(const Actions& actions, const Fn& call) { // passes each actuator its part of the actions
        size_t values = 0, branches = 0;
        for (auto& actuator : m_actuators) {
            const ActionSpec& spec = actuator->Spec();
            call(*actuator, Actions{actions.Continuous.subspan(values, size_t(spec.Continuous)),
                                    actions.Discrete.subspan(branches, spec.Branches.size())});
            values += size_t(spec.Continuous);
            branches += spec.Branches.size();
        }
    }

    Behaviour* m_behaviour;
    std::vector<std::unique_ptr<Sensor>> m_sensors;
    std::vector<std::unique_ptr<Actuator>> m_actuators;
    std::vector<float> m_continuous; // current actions
    std::vector<int32_t> m_discrete;
    float m_reward = 0; // since the last decision
    int m_steps = 0;    // of this episode
    int m_row = -1;
    bool m_asks = false;
    bool m_isInitialized = false;
};

// Agents that share rewards and the end of episodes, such as a team.
class AgentGroup {
  public:
    void Register(Agent& agent) { m_agents.insert(&agent); }
    void Unregister(Agent& agent) { m_agents.erase(&agent); }
    size_t Count() const { return m_agents.size(); }
    void AddReward(float reward) {
        for (Agent* agent : m_agents) agent->AddReward(reward);
    }
    void EndEpisode() {
        for (Agent* agent : std::set(m_agents)) agent->EndEpisode();
    }
    void EpisodeInterrupted() {
        for (Agent* agent : std::set(m_agents)) agent->EpisodeInterrupted();
    }

  private:
    std::set<Agent*> m_agents;
};

} // namespace learning
