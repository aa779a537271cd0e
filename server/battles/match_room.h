#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "lockstep/session/relay.h"
#include "server/battles/matchmaking.h"
#include "server/battles/referee.h"
#include "server/battles/session_check.h"
#include "wire/match_packets.h"

namespace server {

class MatchRooms;

// One battle, from the match until the last player has their reward. It relays the session's messages, and pays by the
// results of the referee, which simulates the battle, too.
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
    const std::vector<int32_t>& Invited() const { return m_invited; }
    bool IsRunning() const { return m_packet.State <= wire::MatchRoomState::Playing; }
    bool HasPlace(int32_t user) const;            // takes part, or may still join or return
    bool MayReturn(int32_t user) const;           // has joined, and hasn't left
    std::string VoiceChannel(int32_t user) const; // of the user's side
    int Present() const;                          // number of connected players
    bool HasEnded() const;                        // no player is connected or may return
    bool HasPendingRewards() const;               // rewards still wait for the referee
    void Advance(int64_t steady);                 // to this time, by ServerClock::Steady()
    void GrantRewards(); // all players, before the battle's end: the server ends, or the battle is broken

    bool Join(int32_t user);
    void Broadcast(); // the room, to all connected players
    void SendTo(int32_t user);
    void OnClosed(int32_t user);
    void OnSession(int32_t user, const wire::GameEventPacket& packet);
    void OnLeave(int32_t user);
    void GiveUp(int32_t user); // ends the player's part in the battle for good
    void Begin();
    void Finish();
    int Errors = 0;      // exceptions thrown by Advance
    int32_t Version = 0; // of the players' game; 0: any

  private:
    static std::vector<std::byte> SetupOf(const GameMode& mode, int32_t seed);

    struct Member {             // a human player
        int Connection = -1;    // in the relay; -1: not connected
        bool HasJoined = false; // the room, at least once
        bool Plays = false;     // has joined the session
        bool Left = false;
        bool HasReward = false;     // paid, or will be as soon as the referee knows the result
        bool HasLeftEarly = false;  // left before the end
        int64_t LeaveRequested = 0; // time of the request to leave, in ms; 0: none
        int AwaitedTick = 0;        // the tick whose result decides on leaving or the reward
        int32_t SuitableBots = 0;   // bot strength that suits the player's side, see BotStrength
        std::optional<wire::SettlePlayerPacket> Settlement; // once paid
    };
    void Change(); // marks the player list as changed
    wire::MatchPlayerPacket* Player(int32_t user);
    std::array<int32_t, 2> SetBotStrength(const std::vector<Seat>& seats); // returns what suits each side's players
    void MakeBot(wire::MatchPlayerPacket& player);
    bool HasTeammates(int32_t user) const; // a member of the user's team room is in this battle
    // Whether the referee has answered, or never will.
    bool HasResultFor(const Member& member) const {
        return m_referee.Result().Tick >= member.AwaitedTick || m_referee.HasFailed();
    }
    void TryLeave(int32_t user, Member& member);
    void GrantReward(int32_t user, Member& member, int tick); // by the result of that tick, at most once
    void Settle(int32_t user, Member& member);                // by the latest result

    Services& m_services;
    MatchRooms& m_port;
    const GameMode& m_mode;
    wire::MatchRoomPacket m_packet;
    SessionCheck m_check;
    std::vector<int32_t> m_invited; // players for whom the battle was opened
    std::map<int32_t, Member> m_members;
    std::vector<int32_t> m_users; // user ids by connection number
    lockstep::SessionRelay m_relay;
    Referee m_referee;
    int64_t m_begun, m_nextBroadcast = 0;   // microseconds, by ServerClock::Steady()
    bool m_needsBroadcast = false;          // the player list has changed since the last broadcast
    int64_t m_opened, m_empty;              // ms; m_empty: when the last player disconnected
    int32_t m_bots = 0;                     // created so far
    std::array<int32_t, 2> m_botStrength{}; // of the teams with even numbers and with odd ones
};

} // namespace server
