#include "lockstep/session/predicted_events.h"

#include <algorithm>
#include <cstdlib>

namespace lockstep {

void PredictedEvents::End() {
    std::erase_if(m_delivered, [this](const Event& event) { return event.Round != m_round; });
}

bool PredictedEvents::IsNew(uint64_t key, int tick) {
    for (Event& event : m_delivered) {
        if (event.Key != key || event.Round == m_round || std::abs(event.Tick - tick) > MaxTickDifference) continue;
        event.Tick = tick;
        event.Round = m_round;
        return false;
    }
    m_delivered.push_back({key, tick, m_round});
    return true;
}

bool PredictedEvents::TakeVerified(uint64_t key, int tick) {
    const auto known = std::ranges::find_if(m_delivered, [&](const Event& event) {
        return event.Key == key && std::abs(event.Tick - tick) <= MaxTickDifference;
    });
    if (known == m_delivered.end()) return false;
    m_delivered.erase(known);
    return true;
}

} // namespace lockstep
