// Benchmark: the server's CPU time for match rooms, while clients send inputs as the game does. Their own CPU time
// doesn't count.
#include <malloc.h>
#include <time.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <deque>
#include <thread>

#include "bench/client/match_client.h"
#include "common/content.h"
#include "server/battles/matchmaking.h"
#include "tests/content_folder.h"

namespace {

using namespace server;
using Clock = std::chrono::steady_clock;

constexpr int Rooms = 10, Places = 22;

// Runs the clients for some seconds. Returns how many are in a running battle.
int Live(std::deque<MatchClient>& clients, double seconds) {
    auto end = Clock::now() + std::chrono::duration<double>(seconds);
    for (auto tick = Clock::now(); tick < end; tick += std::chrono::microseconds(33'333)) {
        std::this_thread::sleep_until(tick);
        for (MatchClient& client : clients) client.Tick();
    }
    return int(std::ranges::count_if(clients, &MatchClient::IsPlaying));
}

// CPU usage of a room with a number of players, in percent of a core.
double Cost(int people) {
    Services services({}, ServerTables::Load());
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    const auto rooms = services.Matches = std::make_shared<MatchRooms>(services, 0);
    services.Tickets = std::make_shared<Matchmaking>(services);
    std::deque<MatchClient> clients;
    for (int room = 0; room < Rooms; ++room) {
        const OpenedBattle battle = OpenBattle(services, mode, people);
        for (const auto& person : battle.People) clients.emplace_back(person.Token, rooms->Port(), battle.Setup);
    }
    std::atomic<bool> ends = false;
    std::atomic<double> worked = 0;
    std::thread loop([&] { // like the one of GameServer
        while (!ends) {
            rooms->Serve();
            rooms->Advance();
            timespec time{};
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
            worked = double(time.tv_sec) + double(time.tv_nsec) / 1e9;
            std::this_thread::sleep_for(std::chrono::microseconds(rooms->Pause()));
        }
    });
    Live(clients, 4);
    const double start = worked;
    auto begun = Clock::now();
    int playing = Live(clients, 10);
    double share = 100 * (worked - start) / std::chrono::duration<double>(Clock::now() - begun).count() / Rooms;
    ends = true;
    loop.join();
    if (playing != people * Rooms) std::printf("only %d of %d people play\n", playing, people * Rooms);
    return share;
}

} // namespace

int main() {
    common::SetContentFolder(SourceContentFolder);
    mallopt(M_TRIM_THRESHOLD, 64 << 20); // like the server's main program
    const double few = Cost(4), full = Cost(Places);
    std::printf(
        "a match room takes %.2f %% of a core with 4 people and %d bots, %.2f %% with %d people; "
        "a core holds %.0f or %.0f rooms\n",
        few, Places - 4, full, Places, 100 / few, 100 / full);
}
