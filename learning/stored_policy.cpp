#include "learning/stored_policy.h"

#include "common/file.h"
#include "learning/bytes.h"

namespace learning {

StoredPolicy::StoredPolicy(const std::string& path) {
    ByteReader in(common::ReadFile(path), path);
    in.Expect("PLCY");
    if (in.Take<int32_t>() != 1) in.Fail("is of another version");
    m_name = in.TakeNamed();
    m_observations = in.TakeCount(100000);
    m_spec = in.TakeSpec();
    int width = m_observations;
    for (int i = in.TakeCount(100); i > 0; --i) {
        Layer& layer = m_layers.emplace_back();
        layer.Inputs = in.TakeCount(100000);
        layer.Outputs = in.TakeCount(10000);
        if (layer.Inputs != width) in.Fail("has layers whose sizes don't match");
        width = layer.Outputs;
        in.ExpectNumbers(size_t(layer.Inputs) * size_t(width));
        std::vector<float> row(size_t(layer.Inputs));
        layer.Weights.resize(row.size() * size_t(width));
        for (size_t o = 0; o < size_t(width); ++o) {
            in.TakeList(std::span(row));
            for (size_t k = 0; k < row.size(); ++k) layer.Weights[k * size_t(width) + o] = row[k];
        }
        layer.Biases.resize(size_t(width));
        in.TakeList(std::span(layer.Biases));
    }
    if (width != m_spec.Continuous + m_spec.Choices() || !in.IsAtEnd())
        in.Fail("has another number of outputs than its actions need");
}

bool StoredPolicy::Decide(const std::string& behaviour, Table& table) {
    if (behaviour != m_name || table.Observations != m_observations || table.Spec != m_spec)
        throw common::DataError(
            "the policy was trained by an agent with other observations or actions: "
            "play it with the agent, map or scene of its training");
    for (int row = 0; row < table.Rows; ++row)
        if (table.Asks[size_t(row)]) DecideOne(table.ObservationsOf(row), table.MaskOf(row), table.ActionsOf(row));
    return true;
}

void StoredPolicy::DecideOne(std::span<const float> seen, std::span<const uint8_t> mask, const Actions& actions) {
    m_in.assign(seen.begin(), seen.end());
    for (const Layer& layer : m_layers) {
        m_out = layer.Biases;
        const size_t outputs = m_out.size();
        for (size_t k = 0; k < m_in.size(); ++k) {
            const float value = m_in[k];
            if (value == 0) continue; // about half of the values, after the first layer
            const float* weights = &layer.Weights[k * outputs];
            for (size_t o = 0; o < outputs; ++o) m_out[o] += value * weights[o];
        }
        if (&layer != &m_layers.back())
            for (float& value : m_out) value = std::max(value, 0.0f);
        std::swap(m_in, m_out);
    }
    const float* next = m_in.data();
    for (float& value : actions.Continuous) value = std::clamp(*next++, -1.0f, 1.0f);
    const uint8_t* allowed = mask.data();
    for (size_t b = 0; b < m_spec.Branches.size(); ++b) {
        const int size = m_spec.Branches[b];
        int best = -1;
        for (int i = 0; i < size; ++i)
            if (allowed[i] && (best < 0 || next[i] > next[best])) best = i;
        actions.Discrete[b] = std::max(best, 0);
        next += size;
        allowed += size;
    }
}

} // namespace learning
