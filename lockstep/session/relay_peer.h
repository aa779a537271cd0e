#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "lockstep/session/protocol.h"

namespace lockstep {

// A peer as its relay knows it: for which players it speaks, what it has brought for ticks to come, and how far it is.
class RelayPeer {
  public:
    using TickPlayers = std::vector<PlayerTickInput>;
    using Accept = std::function<bool(const std::string& user, const PlayerTickInput& input)>;

    RelayPeer(std::string user, int actor, std::vector<uint8_t> slots)
        : User(std::move(user)), Actor(actor), Slots(std::move(slots)), m_pending(Slots.size()) {}

    void Join(int connection, const JoinMessage& message, int64_t now);
    // DataError: it isn't sound. All of a message is looked at before any of it counts.
    struct Longest { // that an input may be
        size_t Input, Sent;
    };
    void Check(const InputMessage& message, int confirmed, Longest longest, const Accept& accept) const;
    void Take(InputMessage message, int confirmed);

    bool HasInputs(int tick) const;
    size_t DataAt(int tick) const;                                        // bytes that it has for a tick,
    size_t SaidAt(int tick) const { return m_saidLately + DataAt(tick); } // and what it has said lately
    // Puts what it has for a tick, or what stands in for it, in the place of the last tick's. Data that don't fit count
    // as not arrived. Returns for how many players something stood in.
    int Fill(int tick, size_t room, TickPlayers& players) const;
    // It has gone out, and he may say so many bytes more.
    void Confirmed(int tick, int stoodIn, const TickPlayers& players, size_t more);
    void LetGo();                                      // of stick and trigger: nobody is heard
    void End() { m_pending.assign(Slots.size(), {}); } // there are no more ticks

    const std::string User;
    const int Actor;
    const std::vector<uint8_t> Slots;
    int Connection = -1;
    uint8_t Epoch = 0;
    int Acknowledged = 0, NewestReceived = 0, NewestInput = 0;
    int64_t Heard = 0, Repaired = 0;
    int RepairedTo = 0, RepairsInVain = 0; // the tick up to which he should have all by now; how often it was sent
    int RepairedFrom = 0;                  // what he had acknowledged then
    bool IsPresent = true;
    bool IsOnTime = false;
    int64_t Distrusted = 0; // nobody waits for it until then

    // In time: all that waits for its tick is forgotten then, and taken anew.
    bool MayGoBack(int tick);

    // Who begins anew gets the whole battle a few times at once, then once for each pause. What it has said that it
    // has, or was sent late before, comes again twice at once, then slowly, however long its ticks are.
    bool MayHaveOld(int tick, int64_t now) const {
        return m_repeated <= now && (tick > m_had || std::max(m_hadAgain, m_hadNext) <= now);
    }
    struct Amount {
        int Ticks;
        size_t Bytes;
    };
    void HasHadOld(int tick, Amount sent, Amount all, int64_t now);
    // The last ticks are put together for it at once, whatever others ask for: so many as a bad network loses.
    bool MayLack(int now) const { return m_lackedTo <= now; }
    void HasLacked(int ticks, int now);

    // When the others say little: it may say much a few times at once, then once for each minute.
    bool MaySayMuch(int64_t now) const { return m_saidMuch <= now; }
    void HasSaidMuch(int64_t now);

    // Snapshots for it. Others' devices make and send them: a few are given at once, then one for each pause.
    bool TakesSnapshot(int64_t now);
    bool AwaitsSnapshot = false;
    int64_t HostAsked = -1, NextHost = 0;  // for it; -1: not now; not before
    int64_t NextSnapshot = 0;              // not before
    const RelayPeer* LastSource = nullptr; // who was asked
    int FailedSources = 0;                 // since it was last up to date
    // Of its state.
    bool IsUnproven = false; // it came from another peer, and nobody has looked at it since
    int TimesWrong = 0;

  private:
    size_t PlaceOf(uint8_t slot) const; // DataError: another one's

    // The newest that a player is known to have done stands in for what hasn't come, even if it came too late for its
    // own tick: else who is late goes on firing after he has let go.
    struct Known {
        int Tick = 0;
        PlayerTickInput StandIn{TickInputFlags::None, {}, {}};
    };

    std::vector<std::map<int, PlayerTickInput>> m_pending; // by place in Slots, then tick
    std::vector<Known> m_known = std::vector<Known>(Slots.size());
    int64_t m_asked = INT64_MIN / 2;    // others have given it all snapshots until then,
    int64_t m_repeated = INT64_MIN / 2; // and the relay all old ticks,
    int m_wentBack = 0;
    int64_t m_hadAgain = INT64_MIN / 2; // and those that it has had: as many as it may have,
    int64_t m_hadNext = 0;              // and as quickly
    int m_had = 0;                      // the last of them: it has said so, or was sent it late
    int m_lackedTo = INT32_MIN / 2;     // the tick from when it may lack the last ones again
    int64_t m_saidMuch = INT64_MIN / 2;
    size_t m_saidLately = 0;                            // bytes, of which a few are forgotten with each tick
    size_t m_allowance = MaxTickData + sizeof(int32_t); // bytes of data that it may still bring
};

} // namespace lockstep
