#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace server {

// Times are in ms, so that tests need not wait.
struct ServerOptions {
    std::string Address = "127.0.0.1";
    // HTTP comes through a program on this machine that speaks TLS with the players. It says whose a request is.
    bool IsBehindProxy = false;
    int Port = 0;              // of HTTP; the UDP ports follow: echo, team rooms, match rooms. 0: any four free ones
    std::string AdminKey = {}; // empty: no switches over HTTP
    std::string Cdn = {};      // the folder behind /cdn; empty: nothing is updated
    std::string Accounts = {}; // the file that keeps them for the next start; empty: they end with the server
    // The program that simulates disputed battles; empty: the one beside this program, "none": nobody.
    std::string Referee = {};
    struct Node {
        std::string Address; // on this machine
        int Delay = 0;
    };
    std::vector<Node> Nodes = {}; // more places that answer the echo
    bool PlatformSignIn = false;  // a platform's code is then simply a name
    bool Tests = false;           // players may start a battle by hand
    bool NoLimits = false;        // anybody may send any number of packets, good or bad
    bool IsFreeHere = true;       // this machine may ask as much as it likes over HTTP, as tests do
    bool IsFree(const std::string& address) const { return IsFreeHere && address == "127.0.0.1"; }

    static constexpr int MostPeople = 3500; // that a machine serves
    int People = 2400;                      // who can be connected at the same time: 109 rooms of 22, a core's worth

    int BotsFrom = 5'000;       // age of the oldest ticket from which bots fill the missing places,
    int FillAfter = 10'000;     // and at which none is missing any more
    bool NoBots = false;        // only people; who waits longer than
    int TicketTimeout = 30'000; // this is told so
    int TicketSilence = 5'000;  // whoever hasn't asked for his match for so long isn't dealt into one
    int StartAfter = 30'000;    // from the find until a battle starts without the missing; a third once somebody plays
    int LeaveWait = 2'000;      // a leave request waits for the result that shows the death
    int TeamKeep = 60'000;      // a lost member keeps his place in the team room
    int RoomKeep = 60'000;      // a match room without anybody lives on
    int Longest = 1'800'000;    // a battle may take

    int History = 3'000'000; // bytes of a battle's ticks from which on a state takes the place of the older ones
    // The same of all battles; beyond it one ends. With all that belongs to them they need up to 2.5 times as much.
    size_t AllHistories = 400'000'000;
};

} // namespace server
