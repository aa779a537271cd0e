#pragma once
#include <cstdint>
#include <string>

namespace server {

// All times are in ms. Tests shorten them.
struct ServerOptions {
    std::string Address = "127.0.0.1";
    // A reverse proxy on this machine terminates TLS and passes on the players' addresses (X-Forwarded-For).
    bool IsBehindProxy = false;
    int Port = 0;              // of HTTP; the next three are UDP: echo, team rooms, match rooms. 0: any four free ports
    std::string AdminKey = {}; // for the /admin calls; empty: they are off
    std::string Cdn = {};      // folder served under /cdn; empty: no updates
    std::string Accounts = {}; // database file; empty: accounts are lost when the server ends
    bool MustStore = false;    // refuses a new accounts file that can't be written; the game's local server only warns
    // The program that simulates battles; empty: "referee" in the server's folder; "none": no rewards for battles.
    std::string Referee = {};
    int32_t Version = 0;         // of the content, see ServerTables::ContentVersion: only such games may search; 0: any
    bool HasVoice = false;       // voice chat for teams
    bool PlatformSignIn = false; // accept any platform code as a user name, for tests
    bool Tests = false;          // players may start a battle by hand
    bool NoLimits = false;       // no rate limits for packets and chat
    bool ExemptsLocalhost = true; // no HTTP rate limits for 127.0.0.1, as for tests
    bool IsExempt(const std::string& address) const { return ExemptsLocalhost && address == "127.0.0.1"; }

    static constexpr int MaxPlayersLimit = 3500; // of MaxPlayers
    int MaxPlayers = 2400; // connections per UDP port: enough for 109 battles of 22 players, which need about one core

    // Age of a queue's oldest ticket from which its shown player count rises towards a full battle.
    int BotsFrom = 5'000;
    int FillAfter = 10'000; // age of a queue's oldest ticket at which the battle starts, with bots in the free places
    bool NoBots = false;    // only human players; tickets time out instead
    int TicketTimeout = 30'000;    // age at which an unmatched ticket times out
    int TicketPollTimeout = 5'000; // a ticket that hasn't been polled for this long isn't matched
    // From the match until the battle starts without players who haven't joined; a third of it once one has joined.
    int StartTimeout = 30'000;
    int LeaveWait = 2'000;         // a leave request waits this long for the player's death
    int TeamPlaceTimeout = 60'000; // a disconnected member keeps their place in the team room
    int EmptyRoomTimeout = 60'000; // an empty match room stays open
    int MaxBattleTime = 1'800'000;
    // Both grow with each referee of a battle that fails.
    int RefereeTimeout = 60'000;     // a referee without an answer for this long has hung, and is replaced
    int RefereeRetryInterval = 1000; // between the starts of two referees
};

} // namespace server
