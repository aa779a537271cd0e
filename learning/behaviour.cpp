#include "learning/behaviour.h"

#include <utility>

#include "learning/demonstration.h"

namespace learning {

void Table::Resize(int rows, int observations, const ActionSpec& spec) {
    if (observations != Observations || spec != Spec) { // the old rows have another layout
        for (auto* values : {&Seen, &Final, &Reward, &Continuous}) values->clear();
        for (auto* values : {&End, &Asks, &Discrete}) values->clear();
        Mask.clear();
    }
    Rows = rows;
    Observations = observations;
    Spec = spec;
    const size_t count = size_t(rows);
    for (auto* values : {&Seen, &Final}) values->resize(count * size_t(observations));
    for (auto* values : {&End, &Asks}) values->resize(count);
    Reward.resize(count);
    Mask.resize(count * size_t(spec.Choices()));
    Continuous.resize(count * size_t(spec.Continuous));
    Discrete.resize(count * spec.Branches.size());
}

void Behaviour::ResizeTable() {
    int observations = 0;
    const Agent* first = nullptr;
    for (const Agent* agent : m_agents) {
        if (!agent) continue;
        observations = std::max(observations, agent->ObservationCount());
        if (!first) first = agent;
    }
    if (!first || (m_table.Rows == int(m_agents.size()) && m_table.Observations == observations)) return;
    m_table.Resize(int(m_agents.size()), observations, first->Spec());
}

bool Behaviour::Step() {
    if (std::none_of(m_agents.begin(), m_agents.end(), [](const Agent* agent) { return agent && agent->m_asks; }))
        return false;
    ResizeTable();
    for (int row = 0; row < m_table.Rows; ++row) {
        Agent* agent = m_agents[size_t(row)];
        m_table.Asks[size_t(row)] = agent && agent->m_asks;
        if (m_table.End[size_t(row)] == 0) m_table.Reward[size_t(row)] = 0;
        if (!agent || !agent->m_asks) continue;
        agent->WriteObservations(m_table.ObservationsOf(row));
        // Rewards between an episode's end and the first decision of the next belong to no action, so they are dropped.
        const float reward = std::exchange(agent->m_reward, 0.0f);
        if (m_table.End[size_t(row)] == 0) m_table.Reward[size_t(row)] = reward;
        std::span<uint8_t> allowed = m_table.MaskOf(row);
        std::fill(allowed.begin(), allowed.end(), uint8_t(1));
        size_t at = 0;
        for (auto& actuator : agent->m_actuators) {
            const std::vector<int>& branches = actuator->Spec().Branches;
            const size_t choices = size_t(actuator->Spec().Choices());
            ActionMask mask(branches, allowed.subspan(at, choices));
            actuator->WriteMask(mask);
            at += choices;
        }
    }
    if (m_decider && !m_decider->IsOpen()) m_decider.reset();
    bool isDecided = true;
    if (m_decider) {
        try {
            isDecided = m_decider->Decide(m_name, m_table);
        } catch (...) {
            m_decider.reset(); // the next step uses the heuristic
            throw;
        }
    }
    if (!isDecided && m_decider->IsOpen()) return false;
    std::fill(m_table.End.begin(), m_table.End.end(), 0); // each end is reported once
    const std::vector<int32_t> asked = m_table.Asks;
    for (int row = 0; row < int(asked.size()); ++row) {
        Agent* agent = m_agents[size_t(row)];
        if (!asked[size_t(row)] || !agent) continue; // another agent's action disabled or destroyed it
        agent->m_asks = false;
        for (DemonstrationWriter* writer : agent->DemonstrationWriters) writer->Reward(m_table.Reward[size_t(row)]);
        agent->Act(m_table.ActionsOf(row), !m_decider || !isDecided);
    }
    return true;
}

} // namespace learning
