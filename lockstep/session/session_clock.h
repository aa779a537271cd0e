#pragma once
#include <cstdint>

#include "lockstep/frame/frame.h"

// Tells an online peer which tick it is for its players: ahead of the relay by just as much as their inputs need to get
// there in time.
namespace lockstep {

class SessionClock {
  public:
    explicit SessionClock(const LockstepSessionConfig& config);

    int Head() const { return m_head; }
    bool IsHeld() const { return m_isHeld; } // as far ahead of the relay as it may get
    // How much of the head's tick has gone by; held, it stands at the end.
    double TickFraction() const { return m_isHeld ? 1 : double(m_time) / double(m_tickMicroseconds); }
    void SetRoundTrip(int milliseconds);
    // Newest: the last tick that the relay is known to have confirmed.
    void Advance(int64_t microseconds, int newest);
    // The relay told its tick. True when the clock jumped there instead of going on.
    bool Meet(int relayTick);
    // The relay told by how many ticks the last inputs came early.
    void Steer(int lead, int verified);

  private:
    int HeadFor(int relayTick) const;

    static constexpr int TargetLead = 1;     // ticks
    static constexpr int MaxSmoothTicks = 8; // a larger error is mended at once

    const LockstepSessionConfig m_config;
    const int64_t m_tickMicroseconds;
    int m_way = 0, m_measured = 0;        // ticks of a round trip
    int m_head = 0;                       // 0: not started
    int64_t m_time = 0, m_correction = 0; // microseconds: since the head's tick began; still to be spread
    bool m_isHeld = false;
    int m_leastLead = INT32_MAX, m_leadSamples = 0, m_leadsToSkip = 0;
};

} // namespace lockstep
