#include "lockstep/session/predicted_events.h"

#include <algorithm>
#include <cstdlib>

namespace lockstep {

void HeardGuesses::End() {
    std::erase_if(m_heard, [this](const Guess& guess) { return guess.Round != m_round; });
}

bool HeardGuesses::IsNew(uint64_t answer, int tick) {
    for (Guess& guess : m_heard) {
        if (guess.Answer != answer || guess.Round == m_round || std::abs(guess.Tick - tick) > Apart) continue;
        guess.Tick = tick, guess.Round = m_round;
        return false;
    }
    m_heard.push_back({answer, tick, m_round});
    return true;
}

bool HeardGuesses::TakeTrue(uint64_t answer, int tick) {
    const auto known = std::ranges::find_if(
        m_heard, [&](const Guess& guess) { return guess.Answer == answer && std::abs(guess.Tick - tick) <= Apart; });
    if (known == m_heard.end()) return false;
    m_heard.erase(known);
    return true;
}

} // namespace lockstep
