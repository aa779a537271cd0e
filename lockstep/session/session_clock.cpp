#include "lockstep/session/session_clock.h"

#include <algorithm>
#include <cstdlib>

#include "lockstep/session/protocol.h"

namespace lockstep {

SessionClock::SessionClock(const LockstepSessionConfig& config)
    : m_config(config), m_tickMicroseconds(1'000'000 / config.UpdateRate) {}

void SessionClock::SetRoundTrip(int milliseconds) {
    m_measuredRoundTrip = int(std::clamp(milliseconds, 0, 10'000) * int64_t(1000) / m_tickMicroseconds);
    if (m_head == 0) m_roundTrip = m_measuredRoundTrip;
}

void SessionClock::Advance(int64_t microseconds, int newest) {
    // Rises by one tick per update only, as a hitch is measured as a long round trip until the next measurement.
    m_roundTrip = std::min(m_measuredRoundTrip, m_roundTrip + 1);
    // Corrections are applied gradually, so that the prediction neither jumps nor stops.
    int64_t correction = std::clamp(m_correction, -microseconds / 8, microseconds / 8);
    m_correction -= correction;
    m_time += microseconds + correction;
    m_head += int(std::min<int64_t>(m_time / m_tickMicroseconds, 1 << 20));
    m_time %= m_tickMicroseconds;
    int limit = newest + std::max(m_config.RollbackWindow, 2 * m_config.UpdateRate);
    m_isHeld = m_head > limit;
    m_head = std::min(m_head, limit);
    // Inputs for ticks that the relay has confirmed are too late, so the clock jumps ahead. After a long update a jump
    // isn't noticeable: then the ticks that the relay will confirm until the inputs arrive count, too.
    const int passed = newest + (microseconds >= 3 * m_tickMicroseconds ? m_roundTrip : 0);
    if (m_head + m_config.InputDelay <= passed) m_head = HeadFor(newest);
}

// The relay's message took half a round trip, the inputs will take the other half.
int SessionClock::HeadFor(int relayTick) const {
    return relayTick + std::max(m_roundTrip + 1 + TargetLead - m_config.InputDelay, 0);
}

bool SessionClock::SyncTo(int relayTick) {
    int head = HeadFor(relayTick);
    if (m_head != 0 && std::abs(head - m_head) <= MaxSmoothTicks) return false;
    m_head = head;
    return true;
}

// Corrects the clock once a second by the smallest lead, or at once if an input came too late. A lead of one tick more
// than the target is left as it is.
void SessionClock::Steer(int lead, int verified) {
    if (lead == TicksMessage::NoLead) return;
    if (m_leadsToSkip > 0) { // measured before the last correction took effect
        --m_leadsToSkip;
        return;
    }
    m_minLead = std::min(m_minLead, lead);
    if (++m_leadSamples < m_config.UpdateRate && lead >= 0) return;
    int error = TargetLead - m_minLead;
    m_minLead = INT32_MAX;
    m_leadSamples = 0;
    if (error == 0 || error == -1) return;
    m_leadsToSkip = m_roundTrip + 2;
    if (std::abs(error) > MaxSmoothTicks) {
        m_head = std::max(m_head + error, verified);
        m_correction = 0;
    } else {
        m_correction = error * m_tickMicroseconds;
        m_leadsToSkip += std::abs(error) * 8;
    }
}

} // namespace lockstep
