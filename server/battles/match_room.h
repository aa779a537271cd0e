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

// One battle, from the find until the last one has his reward. It simulates nothing: it passes on the session's
// messages and pays by what the games report. The referee sees whether that was true, and who is right when they
// differ.
class MatchRoom {
  public:
    static constexpr int TickRate = 30, ChecksumInterval = 30; // ticks
    static constexpr int64_t TickTime = 1'000'000 / TickRate;  // microseconds
    // What comes waits for one of the few turns: each costs more than the messages in it. The ticks of a third of all
    // rooms go out at each: more at once would be too much for a slow line.
    static constexpr int TurnsPerTick = 3;
    static constexpr int64_t TurnTime = TickTime / TurnsPerTick + 1;
    static constexpr int32_t BotsOfHero = 1'000'000; // ids: a bot's tells which hero he is

    MatchRoom(Services& services, MatchRooms& port, const GameMode& mode, const std::vector<Seat>& seats);
    ~MatchRoom();

    const wire::MatchRoomPacket& Packet() const { return m_packet; }
    const lockstep::SessionRelay& Relay() const { return m_relay; }
    void Close() { m_relay.End(); } // only the referee still looks at it
    const std::vector<int32_t>& Invited() const { return m_invited; }
    bool IsRunning() const { return m_packet.State <= wire::MatchRoomState::Playing; }
    bool HasPlace(int32_t user) const;       // he is or may come back in
    int Present() const;                     // people who are in
    std::set<std::string> Addresses() const; // of all who came
    bool HasEnded() const;                   // nobody is or comes in any more
    bool IsLookedInto() const;               // or will be: somebody was paid by his word
    void Advance(int64_t steady);            // to this moment
    void PayAll();                           // what they have earned so far: the server ends

    bool Join(int32_t user);
    void Tell(); // the room to all who are in
    void Welcome(int32_t user);
    void OnClosed(int32_t user);
    void OnSession(int32_t user, const wire::GameEventPacket& packet);
    void OnResult(int32_t user, wire::BattleResult result);
    void OnLeave(int32_t user);
    void GiveUp(int32_t user); // his place
    void Begin();
    void Finish();
    int Errors = 0;      // while it advanced
    int32_t Version = 0; // of the game that its people have; 0: any

  private:
    static std::vector<std::byte> SetupOf(const GameMode& mode, int32_t seed);

    struct Member {         // a person
        int Number = -1;    // of his connection, for the relay; -1: he isn't in
        bool Came = false;  // he has been in
        bool Plays = false; // his session has joined
        bool Left = false;
        bool IsPaid = false;   // or will be, as soon as the referee has looked
        int64_t AsksSince = 0; // to leave; 0: he doesn't
        std::optional<wire::BattleResult> Result;
        int32_t Met = 0;                                    // how strong bots suit his side
        std::optional<wire::SettlePlayerPacket> Settlement; // as soon as he has it
        std::string Address;                                // where he was last
    };
    void Change(); // of the player list
    wire::MatchPlayerPacket* Player(int32_t user);
    std::array<int32_t, 2> SetBotStrength(const std::vector<Seat>& seats); // what suits each side's people
    void MakeBot(wire::MatchPlayerPacket& player);
    bool HasFriends(int32_t user) const; // of his team, in this battle
    void TryLeave(int32_t user, Member& member, bool isLastTry);
    void CheckEnd();
    void Pay(int32_t user, Member& member); // once

    std::function<bool(int)> MakeJudge(); // for the relay
    void LookInto();                      // what people were paid for
    // About a tick; 0: about those. False: he can't look.
    bool AskReferee(int32_t tick, std::function<void(const Referee::Verdict*)> tell);
    std::function<Block()> HistoryTo(int32_t tick); // as he reads it
    void ShortenHistory();

    Services& m_services;
    MatchRooms& m_port;
    const GameMode& m_mode;
    wire::MatchRoomPacket m_packet;
    SessionCheck m_check;
    std::vector<int32_t> m_invited; // the people for whom it was opened
    std::map<int32_t, Member> m_members;
    std::vector<int32_t> m_users; // by the relay's number
    lockstep::SessionRelay m_relay;
    std::optional<Referee::Verdict> m_verdict; // of the newest tick that he was asked about
    bool m_isLookedInto = false;               // at this moment, or soon
    int m_shortened = -60 * TickRate;          // the tick at which that was tried last
    int64_t m_doubted = 0;                     // when somebody's word that all is over was looked into; 0: never
    int64_t m_begun, m_nextTell = 0;           // microseconds
    bool m_isUntold = false;                   // who is here has changed
    int64_t m_opened, m_empty;
    int32_t m_bots = 0;
    std::array<int32_t, 2> m_botStrength{}; // of the even teams and the odd ones
};

} // namespace server
