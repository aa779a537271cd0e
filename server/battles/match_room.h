#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "lockstep/session/relay.h"
#include "server/battles/audits.h"
#include "server/battles/matchmaking.h"
#include "server/battles/session_check.h"
#include "server/prizes/claims.h"
#include "server/prizes/settlement.h"
#include "wire/match_packets.h"

namespace server {

class MatchRooms;

// One battle, from the match until the last player has their reward. It doesn't simulate: it relays the session's
// messages and pays by the results that clients report. The referee verifies these, and decides when clients disagree.
class MatchRoom {
  public:
    static constexpr int TickRate = 30, ChecksumInterval = 30; // ticks per second; ticks
    static constexpr int64_t TickTime = 1'000'000 / TickRate;  // microseconds
    // Runs of the server's main loop per tick. Incoming messages wait for the next run, as a run costs more than
    // handling them. Each run sends the ticks of a third of all rooms: all at once could overload a slow line.
    static constexpr int TurnsPerTick = 3;
    static constexpr int64_t TurnTime = TickTime / TurnsPerTick + 1;
    static constexpr int32_t BotsOfHero = 1'000'000; // a bot's id is its hero's id times this, plus a number

    MatchRoom(Services& services, MatchRooms& port, const GameMode& mode, const std::vector<Seat>& seats);
    ~MatchRoom();

    const wire::MatchRoomPacket& Packet() const { return m_packet; }
    const lockstep::SessionRelay& Relay() const { return m_relay; }
    void Close() { m_relay.End(); } // ends the relay; the referee may still need the history
    const std::vector<int32_t>& Invited() const { return m_invited; }
    bool IsRunning() const { return m_packet.State <= wire::MatchRoomState::Playing; }
    bool HasPlace(int32_t user) const;       // takes part, or may still join or return
    int Present() const;                     // number of connected players
    std::set<std::string> Addresses() const; // of all players who have joined
    bool HasEnded() const;                   // no player is connected or may return
    bool IsLookedInto() const;               // rewards still wait for the referee's verdict
    void Advance(int64_t steady);            // to this time, by ServerClock::Steady()
    void PayAll();                           // pays all players by what is known so far, when the server ends

    bool Join(int32_t user);
    void Tell(); // sends the room to all connected players
    void Welcome(int32_t user);
    void OnClosed(int32_t user);
    void OnSession(int32_t user, const wire::GameEventPacket& packet);
    void OnResult(int32_t user, wire::BattleResult result);
    void OnLeave(int32_t user);
    void GiveUp(int32_t user); // ends the player's part in the battle for good
    void Begin();
    void Finish();
    int Errors = 0;      // exceptions thrown by Advance
    int32_t Version = 0; // of the players' game; 0: any

  private:
    static std::vector<std::byte> SetupOf(const GameMode& mode, int32_t seed);

    struct Member {          // a human player
        int Connection = -1; // in the relay; -1: not connected
        bool Came = false;   // has joined the room at least once
        bool Plays = false;  // has joined the session
        bool Left = false;
        bool IsPaid = false;        // paid, or due after the referee's verdict
        int64_t LeaveRequested = 0; // time of the request to leave, in ms; 0: none
        std::optional<wire::BattleResult> Result;
        int32_t SuitableBots = 0; // bot strength that suits the player's side, see BotStrength
        std::optional<wire::SettlePlayerPacket> Settlement; // once paid
        std::string Address;                                // the latest one
    };
    void Change(); // marks the player list as changed
    wire::MatchPlayerPacket* Player(int32_t user);
    std::array<int32_t, 2> SetBotStrength(const std::vector<Seat>& seats); // returns what suits each side's players
    void MakeBot(wire::MatchPlayerPacket& player);
    bool HasTeammates(int32_t user) const; // a member of the user's team room is in this battle
    void TryLeave(int32_t user, Member& member, bool isLastTry);
    void CheckEnd();
    void Pay(int32_t user, Member& member); // at most once

    std::function<bool(int)> MakeJudge(); // the relay's access to the referee
    void AskAboutRewards();               // asks the referee about rewards that aren't verified
    // Asks about a tick, or with 0 about the ticks of all unverified rewards. False: the referee can't answer.
    bool AskReferee(int32_t tick, std::function<void(const Referee::Verdict*)> tell);
    std::function<Block()> HistoryTo(int32_t tick); // in the referee's format, part by part
    void ShortenHistory();

    Services& m_services;
    MatchRooms& m_port;
    const GameMode& m_mode;
    wire::MatchRoomPacket m_packet;
    SessionCheck m_check;
    std::vector<int32_t> m_invited; // players for whom the battle was opened
    std::map<int32_t, Member> m_members;
    std::vector<int32_t> m_users; // user ids by connection number
    lockstep::SessionRelay m_relay;
    std::optional<Referee::Verdict> m_verdict; // of the latest verified tick
    bool m_isAsking = false;                   // a verdict about rewards is pending
    int m_shortened = -60 * TickRate;          // the tick at which ShortenHistory last asked for a snapshot
    int64_t m_endAsked = 0;               // when the referee was last asked whether the battle is over, in ms; 0: never
    int64_t m_begun, m_nextBroadcast = 0; // microseconds, by ServerClock::Steady()
    bool m_needsBroadcast = false;        // the player list has changed since the last broadcast
    int64_t m_opened, m_empty;            // ms; m_empty: when the last player disconnected
    int32_t m_bots = 0;                   // created so far
    std::array<int32_t, 2> m_botStrength{}; // of the teams with even numbers and with odd ones
};

} // namespace server
