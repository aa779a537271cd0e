// Benchmark: the server's CPU time for match rooms, while clients send inputs as the game does. The clients simulate
// nothing, and their own CPU time doesn't count.
#include <malloc.h>
#include <time.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <deque>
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

// A client with a socket of its own, as a real one has. It polls the socket once per tick: waking a thread for each
// packet would count as the server's time.
class Client {
  public:
    Client(const std::string& token, int port) : m_peer(m_endpoint.Connect("127.0.0.1", port, token)) {}
    void Tick() {
        m_endpoint.Serve();
        for (UdpEvent event; m_endpoint.Poll(event);) Take(event);
        if (m_slot >= 0) SendInput();
    }
    bool IsPlaying() const { return m_confirmed > 60; }

    lockstep::SessionSetup Setup;

  private:
    void Take(const UdpEvent& event) {
        if (event.What == UdpEvent::Kind::Connected)
            m_endpoint.Send(m_peer, {std::byte(MatchPacketType::JoinRoom)}, UdpDelivery::ReliableOrdered);
        if (event.What != UdpEvent::Kind::Received) return;
        PacketReader reader(event.Data);
        MatchPacketType type{};
        reader.Get(type);
        if (type == MatchPacketType::JoinRoom) {
            lockstep::JoinMessage join;
            join.Tick = 1;
            join.Setup = Setup;
            Send(join, UdpDelivery::ReliableOrdered);
        }
        if (type != MatchPacketType::GameEvent) return;
        GameEventPacket packet;
        packet.Deserialize(reader);
        if (packet.EventCode == uint8_t(SessionMessage::Start))
            m_slot = lockstep::DecodeMessage<lockstep::StartMessage>(packet.Data).Slots.at(0);
        if (packet.EventCode == uint8_t(SessionMessage::Ticks))
            m_confirmed = std::max(m_confirmed, lockstep::DecodeMessage<lockstep::TicksMessage>(packet.Data).Newest);
    }
    void SendInput() { // five ticks per message, so each is sent several times
        lockstep::InputMessage input;
        input.Acknowledged = input.Newest = m_confirmed;
        input.First = m_confirmed + 1;
        lockstep::PlayerTickInput held;
        held.Flags = lockstep::TickInputFlags::Repeatable;
        held.Input.resize(12, std::byte(m_confirmed));
        input.Players.push_back({uint8_t(m_slot), std::vector(5, held)});
        Send(input, UdpDelivery::Unreliable);
    }
    template <class M>
    void Send(M& message, UdpDelivery delivery) {
        NetworkUtils::SendTo(m_endpoint, m_peer, MatchPacketType::GameEvent,
                             GameEventPacket{uint8_t(M::Code), lockstep::EncodeMessage(message), {}}, delivery);
    }

    UdpEndpoint m_endpoint{{.HasThread = false}};
    const int m_peer;
    int m_slot = -1, m_confirmed = 1;
};

// Runs the clients for some seconds. Returns how many are in a running battle.
int Live(std::deque<Client>& clients, double seconds) {
    auto end = Clock::now() + std::chrono::duration<double>(seconds);
    for (auto tick = Clock::now(); tick < end; tick += std::chrono::microseconds(33'333)) {
        std::this_thread::sleep_until(tick);
        for (Client& client : clients) client.Tick();
    }
    return int(std::ranges::count_if(clients, &Client::IsPlaying));
}

// CPU usage of a room with a number of players, in percent of a core.
double Cost(int people) {
    Services services({}, ServerTables::Load());
    const GameMode& mode = *services.Tables.ModeOf("battle_royale_single");
    const auto rooms = services.Matches = std::make_shared<MatchRooms>(services, 0);
    services.Tickets = std::make_shared<Matchmaking>(services);
    std::deque<Client> clients;
    for (int room = 0; room < Rooms; ++room) {
        std::vector<Seat> seats(Places);
        const size_t first = clients.size();
        for (int i = 0; i < Places; ++i) {
            seats[size_t(i)].Team = i;
            if (i >= people) continue;
            auto in = services.Accounts.ResumeSession("");
            seats[size_t(i)].User = in.Account->Data.UserId;
            clients.emplace_back(in.AccessToken, rooms->Port());
        }
        rooms->Open(mode, seats);
        sim::RuntimeConfig config;
        config.Seed = rooms->All().back()->Packet().Seed;
        config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(sim::MapAssetPath(mode.MapName)));
        for (size_t i = first; i < clients.size(); ++i)
            clients[i].Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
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
