#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "lockstep/session/protocol.h"

namespace lockstep {

// The relay's state of one peer: its players' slots, pending inputs, acknowledged ticks and rate limits. Times are in
// microseconds of the relay's clock.
class RelayPeer {
  public:
    using TickPlayers = std::vector<PlayerTickInput>;
    using Accept = std::function<bool(const std::string& user, const PlayerTickInput& input)>;

    RelayPeer(std::string user, int actor, std::vector<uint8_t> slots)
        : User(std::move(user)), Actor(actor), Slots(std::move(slots)), m_pending(Slots.size()) {}

    void Join(int connection, const JoinMessage& message, int64_t now);
    struct MaxSize { // bytes of an input: in memory, and as encoded in a message
        size_t Input, Sent;
    };
    // DataError when any part of the message is invalid. Changes nothing, so call it before AddInputs.
    void Check(const InputMessage& message, int confirmed, MaxSize max, const Accept& accept) const;
    void AddInputs(InputMessage message, int confirmed);

    bool HasInputs(int tick) const;
    // Bytes of commands and join data that are pending for a tick; RecentDataAt adds recently confirmed ones.
    size_t DataAt(int tick) const;
    size_t RecentDataAt(int tick) const { return m_recentData + DataAt(tick); }
    // Writes the peer's inputs for a tick into `players`, which holds those of the tick before; missing ones are
    // replaced by the last known input. Data larger than `room` bytes are left out, as if they hadn't arrived. Returns
    // how many players' inputs were missing or cut.
    int WriteInputs(int tick, size_t room, TickPlayers& players) const;
    void OnConfirmed(int tick, int replaced, const TickPlayers& players); // drops inputs up to the tick
    void StopRepeating(); // a silent peer's last inputs aren't repeated any more: its players stand still

    const std::string User;
    const int Actor;
    const std::vector<uint8_t> Slots;
    int Connection = -1;
    uint8_t Epoch = 0;
    int Acknowledged = 0, NewestReceived = 0; // confirmed ticks, see InputMessage
    int NewestInput = 0;                      // newest tick that the peer has sent inputs for
    int64_t LastMessage = 0, LastResend = 0;  // times
    int ResentTo = 0;                         // last tick of LastResend
    int ResentFrom = 0;                       // Acknowledged at LastResend
    int UnansweredResends = 0;
    bool IsPresent = true;
    bool IsOnTime = false;
    int64_t NoGraceUntil = 0; // until then ticks don't wait for the peer's inputs

    // Rate limit for new epochs, each of which discards the pending inputs.
    bool TryNewEpoch(int tick);

    // Rate limits for retransmitted ticks. All of them together: the whole history a few times at once, then once per
    // HistoryPause. Those that the peer has acknowledged or was sent before: twice the history at once, then a fixed
    // number of bytes per second.
    bool MayResend(int tick, int64_t now) const {
        return m_historyLimit <= now && (tick > m_newestSent || std::max(m_resendLimit, m_resendPace) <= now);
    }
    struct Amount {
        int Ticks;
        size_t Bytes;
    };
    void OnResent(int tick, Amount sent, Amount all, int64_t now);
    // Recent ticks are encoded for the peer without asking the host for processor time, within this rate limit.
    bool MayEncodeRecent(int now) const { return m_recentLimit <= now; }
    void OnRecentEncoded(int ticks, int now);

    // Rate limit for ticks with much data while the session's ticks are kept short.
    bool MaySendLargeData(int64_t now) const { return m_largeDataLimit <= now; }
    void OnLargeDataSent(int64_t now);

    bool AwaitsSnapshot = false;       // it was sent one, and hasn't loaded it yet
    int64_t NextSnapshot = 0;          // earliest time of the next one
    std::map<int, uint64_t> Checksums; // the latest ones, by tick
    int WrongChecksums = 0;            // for which it was sent a snapshot

  private:
    size_t IndexOf(uint8_t slot) const; // index in Slots; DataError: another peer's slot

    // The newest input known of a player replaces missing ones, even if it arrived too late for its own tick: otherwise
    // a player with a slow connection would keep firing after releasing the trigger.
    struct Known {
        int Tick = 0;
        PlayerTickInput Substitute{TickInputFlags::None, {}, {}};
    };

    std::vector<std::map<int, PlayerTickInput>> m_pending; // by index in Slots, then tick
    std::vector<Known> m_known = std::vector<Known>(Slots.size());
    // Rate limits: each is exhausted until this time in microseconds, or this tick.
    int64_t m_historyLimit = INT64_MIN / 2;             // any old ticks
    int m_epochLimit = 0;                               // in ticks: new epochs
    int64_t m_resendLimit = INT64_MIN / 2;              // old ticks sent before: total
    int64_t m_resendPace = 0;                           // old ticks sent before: pace
    int m_newestSent = 0;                               // newest tick that the peer acknowledged or was retransmitted
    int m_recentLimit = INT32_MIN / 2;                  // in ticks: recent ticks
    int64_t m_largeDataLimit = INT64_MIN / 2;           // ticks with much data
    size_t m_recentData = 0;                            // bytes of confirmed data, decaying with each tick
    size_t m_allowance = MaxTickData + sizeof(int32_t); // bytes of data that may still be confirmed
};

} // namespace lockstep
