#include "learning/agent.h"

#include <utility>

#include "learning/behaviour.h"
#include "learning/demonstration.h"

namespace learning {

int StackingSensor::Write(ObservationWriter& writer) {
    const size_t size = size_t(m_sensor->Size()), all = size * size_t(m_count);
    if (m_past.size() != all) m_past.assign(all, 0);
    std::move(m_past.begin() + std::ptrdiff_t(size), m_past.end(), m_past.begin());
    ObservationWriter newest({m_past.data() + all - size, size});
    m_sensor->Write(newest);
    writer.AddList(m_past);
    return int(all);
}
void StackingSensor::Reset() {
    m_past.clear();
    m_sensor->Reset();
}

Agent::~Agent() { Disable(); }

int Agent::ObservationCount() const {
    int sum = 0;
    for (const auto& sensor : m_sensors) sum += sensor->Size();
    return sum;
}

ActionSpec Agent::Spec() const {
    std::vector<ActionSpec> specs;
    for (const auto& actuator : m_actuators) specs.push_back(actuator->Spec());
    return ActionSpec::Combine(specs);
}

void Agent::Enable() {
    if (m_row >= 0) return;
    auto& agents = m_behaviour->m_agents;
    auto free = std::find(agents.begin(), agents.end(), nullptr);
    m_row = int(free - agents.begin());
    if (free == agents.end())
        agents.push_back(this);
    else
        *free = this;
    if (!m_isInitialized) {
        m_isInitialized = true;
        Initialize();
        m_sensors = CreateSensors();
        m_actuators = CreateActuators();
    }
    m_behaviour->ResizeTable();
    m_behaviour->m_table.End[size_t(m_row)] = 0; // clears the value of the row's previous agent
    m_reward = 0;
    m_steps = 0;
    OnEpisodeBegin();
}

void Agent::Disable() {
    if (m_row < 0) return;
    m_behaviour->m_agents[size_t(m_row)] = nullptr;
    m_row = -1;
    m_asks = false;
}

void Agent::CountStep() {
    if (++m_steps >= MaxStep && MaxStep > 0) EpisodeInterrupted();
}

void Agent::WriteObservations(std::span<float> to) {
    for (auto& sensor : m_sensors) sensor->Update();
    size_t at = 0;
    for (auto& sensor : m_sensors) {
        ObservationWriter writer(to.subspan(at));
        at += size_t(sensor->Write(writer));
    }
    std::fill(to.begin() + std::ptrdiff_t(at), to.end(), 0.0f);
}

// If several episodes end before the next decision, the first one gets all rewards.
void Agent::Finish(Ending ending) {
    if (m_row < 0) return;
    m_behaviour->ResizeTable();
    Table& table = m_behaviour->m_table;
    const size_t row = size_t(m_row);
    const float reward = std::exchange(m_reward, 0.0f);
    if (table.End[row] == 0) {
        table.End[row] = int32_t(ending);
        table.Reward[row] = reward;
        WriteObservations(table.FinalOf(m_row));
        for (DemonstrationWriter* writer : DemonstrationWriters) writer->End(reward, ending);
    } else {
        table.Reward[row] += reward;
    }
    for (auto& sensor : m_sensors) sensor->Reset();
    for (auto& actuator : m_actuators) actuator->ResetData();
    m_steps = 0;
    OnEpisodeBegin();
}

void Agent::Act(const Actions& chosen, bool isHeuristic) {
    // Copied, as actions may cause changes to the table.
    m_continuous.assign(chosen.Continuous.begin(), chosen.Continuous.end());
    m_discrete.assign(chosen.Discrete.begin(), chosen.Discrete.end());
    const Actions actions{m_continuous, m_discrete};
    if (isHeuristic)
        ForEachActuator(actions, [](Actuator& actuator, const Actions& part) { actuator.Heuristic(part); });
    for (DemonstrationWriter* writer : DemonstrationWriters)
        writer->Decision(m_behaviour->m_table.ObservationsOf(m_row), actions);
    ForEachActuator(actions, [](Actuator& actuator, const Actions& part) { actuator.Receive(part); });
}

} // namespace learning
