#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "common/token_bucket.h"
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
    int ResentFrom = 0;                       // Acknowledged at LastResend
    int UnansweredResends = 0;
    bool IsPresent = true;
    bool IsOnTime = false;
    int64_t NoGraceUntil = 0; // until then ticks don't wait for the peer's inputs

    // Retransmissions, in whole histories: a peer could claim all the time that it lacks all ticks.
    common::TokenBucket Resends{4, 1 / 6.};
    // Snapshots: delayed messages may cause a second one, and a peer could join all the time.
    common::TokenBucket Snapshots{1, 1 / 3.};
    // Ticks with much data, while the session's ticks are kept short. Several at once, as a peer that returned to an
    // early tick keeps sending its join data until it has caught up.
    common::TokenBucket LargeData{8, 1 / 60.};

    bool AwaitsSnapshot = false;       // it was sent one, and hasn't loaded it yet
    std::map<int, uint64_t> Checksums; // the latest ones, by tick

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
    size_t m_recentData = 0;                            // bytes of confirmed data, decaying with each tick
    size_t m_allowance = MaxTickData + sizeof(int32_t); // bytes of data that may still be confirmed
};

} // namespace lockstep
