#include "learning/demonstration.h"

#include "learning/agent.h"
#include "learning/bytes.h"

namespace learning {

void DemonstrationWriter::Initialize(int observations, const ActionSpec& spec) {
    m_observations = observations;
    ByteWriter out;
    out.Text("DEMO");
    out.Add(1);
    out.AddNamed(m_name);
    out.Add(observations, spec);
    m_stream->write(out.Data(), std::streamsize(out.Size()));
}

void DemonstrationWriter::Decision(std::span<const float> seen, const Actions& actions) {
    Flush();
    if (!m_stream || int(seen.size()) != m_observations) return; // the number of observations has changed
    m_seen.assign(seen.begin(), seen.end());
    m_continuous.assign(actions.Continuous.begin(), actions.Continuous.end());
    m_discrete.assign(actions.Discrete.begin(), actions.Discrete.end());
    ++m_steps;
}
void DemonstrationWriter::Reward(float reward) { m_reward += reward; }
void DemonstrationWriter::End(float reward, Ending ending) {
    m_reward += reward;
    m_end = int32_t(ending);
    Flush();
}

void DemonstrationWriter::Flush() {
    if (m_stream && !m_seen.empty()) {
        ByteWriter out;
        out.AddList(m_seen, m_continuous, m_discrete);
        out.Add(m_reward, m_end);
        m_stream->write(out.Data(), std::streamsize(out.Size()));
    }
    m_seen.clear();
    m_reward = 0;
    m_end = 0;
}

bool DemonstrationWriter::Close() {
    Flush();
    const bool isWhole = !m_stream || m_stream->flush().good();
    m_stream.reset();
    return isWhole;
}

} // namespace learning
