// Benchmark: the server's CPU time for match rooms, measured on the two threads that serve them, while clients send
// inputs as the game does. The clients simulate nothing, and their own CPU time doesn't count.
#include <malloc.h>
#include <time.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <set>
#include <span>
#include <thread>

#include "client/net/network_utils.h"
#include "common/content.h"
#include "lockstep/assets/asset.h"
#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"
#include "tests/content_folder.h"

namespace {

using namespace client;
using namespace wire;
using namespace server;
using lockstep::SessionMessage;
using Clock = std::chrono::steady_clock;

constexpr int Rooms = 10, Places = 22;

std::set<std::string> Threads() {
    std::set<std::string> all;
    for (const auto& each : std::filesystem::directory_iterator("/proc/self/task")) all.insert(each.path());
    return all;
}
double SecondsOf(const std::string& thread) {
    int64_t worked = 0;
    std::ifstream(thread + "/schedstat") >> worked;
    return double(worked) / 1e9;
}

struct Person {
    std::string Key;
    lockstep::SessionSetup Setup;
    int Slot = -1, Confirmed = 1, Ended = 0;
};

// The clients of one room.
class People {
  public:
    People(std::span<Person> people, int port) {
        for (Person& person : people) m_people[m_endpoint.Connect("127.0.0.1", port, person.Key)] = std::move(person);
    }
    void Tick() {
        for (UdpEvent event; m_endpoint.Poll(event);) Take(event);
        for (auto& [peer, person] : m_people)
            if (person.Slot >= 0) SendInput(peer, person);
    }
    int Playing() const {
        return int(std::ranges::count_if(m_people, [](const auto& e) { return e.second.Confirmed > 60; }));
    }

  private:
    void Take(const UdpEvent& event) {
        if (event.What == UdpEvent::Kind::Connected)
            m_endpoint.Send(event.Peer, {std::byte(MatchPacketType::JoinRoom)}, UdpDelivery::ReliableOrdered);
        if (event.What != UdpEvent::Kind::Received) return;
        Person& person = m_people[event.Peer];
        PacketReader reader(event.Data);
        MatchPacketType type{};
        reader.Get(type);
        if (type == MatchPacketType::JoinRoom) {
            lockstep::JoinMessage join;
            join.Tick = 1;
            join.Setup = person.Setup;
            Send(event.Peer, join, UdpDelivery::ReliableOrdered);
        }
        if (type != MatchPacketType::GameEvent) return;
        GameEventPacket packet;
        packet.Deserialize(reader);
        if (packet.EventCode == uint8_t(SessionMessage::Start))
            person.Slot = lockstep::DecodeMessage<lockstep::StartMessage>(packet.Data).Slots.at(0);
        if (packet.EventCode == uint8_t(SessionMessage::Ticks))
            person.Confirmed =
                std::max(person.Confirmed, lockstep::DecodeMessage<lockstep::TicksMessage>(packet.Data).Newest);
    }
    void SendInput(int peer, const Person& person) { // five ticks per message, so each is sent several times
        lockstep::InputMessage input;
        input.Acknowledged = input.Newest = person.Confirmed;
        input.First = person.Confirmed + 1;
        lockstep::PlayerTickInput held;
        held.Flags = lockstep::TickInputFlags::Repeatable;
        held.Input.resize(12, std::byte(person.Confirmed));
        input.Players.push_back({uint8_t(person.Slot), std::vector(5, held)});
        Send(peer, input, UdpDelivery::Unreliable);
    }
    template <class M>
    void Send(int peer, M& message, UdpDelivery delivery) {
        NetworkUtils::SendTo(m_endpoint, peer, MatchPacketType::GameEvent,
                             GameEventPacket{uint8_t(M::Code), lockstep::EncodeMessage(message), {}}, delivery);
    }

    wire::UdpEndpoint m_endpoint;
    std::map<int, Person> m_people;
};

// Runs the clients for some seconds. Returns how many are in a running battle.
int Live(std::deque<People>& crowds, double seconds) {
    auto end = Clock::now() + std::chrono::duration<double>(seconds);
    for (auto tick = Clock::now(); tick < end; tick += std::chrono::microseconds(33'333)) {
        std::this_thread::sleep_until(tick);
        for (People& crowd : crowds) crowd.Tick();
    }
    int playing = 0;
    for (const People& crowd : crowds) playing += crowd.Playing();
    return playing;
}

// CPU usage of a room with a number of players, in percent of a core.
double Cost(int people) {
    Services services({}, ServerTables::Load());
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    const std::set<std::string> before = Threads();
    auto rooms = std::make_shared<MatchRooms>(services, 0);
    services.Tickets = std::make_shared<Matchmaking>(services);
    std::string network;
    for (const std::string& thread : Threads())
        if (!before.contains(thread)) network = thread;
    std::vector<Person> all;
    for (int room = 0; room < Rooms; ++room) {
        std::vector<Seat> seats(Places);
        for (int i = 0; i < Places; ++i) {
            seats[size_t(i)].Team = i;
            if (i >= people) continue;
            auto in = services.Accounts.Resume("");
            seats[size_t(i)].User = in.Who->Data.UserId;
            all.push_back({.Key = in.AccessToken, .Setup = {}});
        }
        rooms->Open(mode, seats);
        sim::RuntimeConfig config;
        config.Seed = rooms->All().back()->Packet().Seed;
        config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(sim::MapAssetPath(mode.MapName)));
        for (size_t i = all.size() - size_t(people); i < all.size(); ++i)
            all[i].Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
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
    std::deque<People> crowds;
    for (size_t i = 0; i < all.size(); i += size_t(people))
        crowds.emplace_back(std::span(all).subspan(i, size_t(people)), rooms->Port());
    Live(crowds, 4);
    double start = worked + SecondsOf(network);
    auto begun = Clock::now();
    int playing = Live(crowds, 10);
    double share = 100 * (worked + SecondsOf(network) - start) /
                   std::chrono::duration<double>(Clock::now() - begun).count() / Rooms;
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
