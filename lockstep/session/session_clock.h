#pragma once
#include <cstdint>

#include "lockstep/frame/frame.h"

// Clock synchronization: the tick that an online peer's players are at. It runs ahead of the relay's by just enough for
// their inputs to arrive in time despite latency and jitter.
namespace lockstep {

class SessionClock {
  public:
    explicit SessionClock(const LockstepSessionConfig& config);

    int Head() const { return m_head; }      // the clock's current tick; 0: not started
    bool IsHeld() const { return m_isHeld; } // the clock has stopped, as it is as far ahead of the relay as it may be
    // The part of the current tick that has passed, 0 to 1; 1 while held.
    double TickFraction() const { return m_isHeld ? 1 : double(m_time) / double(m_tickMicroseconds); }
    void SetRoundTrip(int milliseconds);
    // newest: the last tick that the relay is known to have confirmed.
    void Advance(int64_t microseconds, int newest);
    // Does nothing while the clock is nearly right. True when the clock jumped.
    bool SyncTo(int relayTick);
    // Corrects the clock by the lead that the relay measured: how many ticks before their time the last inputs arrived.
    void Steer(int lead, int verified);

  private:
    int HeadFor(int relayTick) const;

    static constexpr int TargetLead = 1;     // ticks
    static constexpr int MaxSmoothTicks = 8; // larger errors are corrected with a jump, smaller ones gradually

    const LockstepSessionConfig m_config;
    const int64_t m_tickMicroseconds;
    // Round trip in ticks: as used, which rises by one per update only, and as measured.
    int m_roundTrip = 0, m_measuredRoundTrip = 0;
    int m_head = 0; // 0: not started
    // Microseconds since the current tick began, and of correction still to apply.
    int64_t m_time = 0, m_correction = 0;
    bool m_isHeld = false;
    int m_minLead = INT32_MAX, m_leadSamples = 0, m_leadsToSkip = 0;
};

} // namespace lockstep
