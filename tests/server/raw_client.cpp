#include "tests/server/raw_client.h"

#include <httplib.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include "common/json_record.h"
#include "lockstep/assets/asset.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"

namespace tests {

using namespace lockstep;
using namespace wire;

namespace {
struct SignUpAnswer {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    RECORD(SignUpAnswer, 0, PlayerId, AccessToken, SessionToken)
};
std::string Field(const std::string& json, const std::string& name) { // the value of the first field with this name
    const size_t at = json.find("\"" + name + "\":");
    if (at == std::string::npos) return "";
    const size_t start = json.find_first_not_of(": \"", at + name.size() + 2);
    return json.substr(start, json.find_first_of(",}\"", start) - start);
}
} // namespace

RawClient::RawClient(int port, std::string address, const std::string& name)
    : m_port(port), m_endpoint({.Address = std::move(address)}) {
    const auto user = common::FromJson<SignUpAnswer>(
        name.empty()
            ? Post("/auth/anonymous", "{}")
            : Post("/auth/password", R"({"isLogin":false,"username":")" + name + R"(","password":"my secret"})"));
    Id = user.PlayerId;
    Token = user.AccessToken;
    Session = user.SessionToken;
}

// Two minutes, and longer in proportion if the machine is overloaded. Only failing tests wait that long.
int RawClient::DefaultPatience() {
    double load = 0;
    getloadavg(&load, 1);
    return int(120'000 * std::max(1., load / std::thread::hardware_concurrency()));
}

std::string RawClient::Post(const std::string& path, const std::string& body) const {
    httplib::Client http("127.0.0.1", m_port);
    http.set_read_timeout(60); // seconds; a busy machine answers slowly
    httplib::Headers headers;
    if (!Token.empty()) headers = {{"user-token", Token}, {"Authorization", "Bearer " + Token}};
    auto answer = http.Post(path.c_str(), headers, body, "application/json");
    return answer ? answer->body : "";
}

void RawClient::SendBytes(const wire::Bytes& bytes, bool isReliable) {
    m_endpoint.Send(Peer, bytes, isReliable ? wire::UdpDelivery::ReliableOrdered : wire::UdpDelivery::Unreliable);
}

void RawClient::Serve() {
    for (wire::UdpEvent event; m_endpoint.Poll(event);) {
        if (event.What == wire::UdpEvent::Kind::Connected) Peer = event.Peer;
        if (event.What == wire::UdpEvent::Kind::Disconnected && event.Peer == m_newest) {
            Peer = 0;
            ++Connections;
        }
        if (event.What == wire::UdpEvent::Kind::Received && event.Peer == m_newest) Take(event.Data);
    }
}

void RawClient::Take(const wire::Bytes& data) {
    Received += data.size();
    if (m_service != Matches) return LobbyPackets.push_back(data);
    PacketReader reader(data);
    MatchPacketType type{};
    reader.Get(type);
    if (type == MatchPacketType::SyncRoom) reader.Get(Room);
    if (type == MatchPacketType::Settlement) reader.Get(Rewards.emplace_back());
    if (type != MatchPacketType::GameEvent) return;
    GameEventPacket packet;
    reader.Get(packet);
    TakeSession(packet);
}

void RawClient::TakeSession(const GameEventPacket& packet) {
    switch (SessionMessage(packet.EventCode)) {
    case SessionMessage::Start: {
        const auto start = DecodeMessage<StartMessage>(packet.Data);
        Slot = start.Slots.at(0);
        Tick = std::max(Tick, start.Tick);
        return;
    }
    case SessionMessage::Ticks: {
        const auto ticks = DecodeMessage<TicksMessage>(packet.Data);
        Tick = std::max(Tick, ticks.Newest);
        for (const auto& players : ticks.Ticks)
            if (Slot >= 0 && !players.at(size_t(Slot)).Data.empty()) ++ForgedCommands;
        return;
    }
    case SessionMessage::Snapshot:
        return Pieces.push_back(DecodeMessage<SnapshotMessage>(packet.Data));
    case SessionMessage::Mismatch:
        return Mismatches.push_back(DecodeMessage<MismatchMessage>(packet.Data));
    default:
        return;
    }
}

bool RawClient::Until(const std::function<bool()>& test, int milliseconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (std::chrono::steady_clock::now() < end) {
        Serve();
        if (test()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
    return false;
}

bool RawClient::Connect(Service service) {
    Peer = 0;
    m_service = service;
    m_newest = m_endpoint.Connect("127.0.0.1", m_port + service, Token);
    const int lost = Connections;
    return Until([&] { return Peer != 0 || Connections > lost; }) && Peer != 0;
}

void RawClient::Search(int version, const std::string& queue, const std::vector<int32_t>& mates) {
    std::string clients = R"({"id":)" + std::to_string(Id) + "}";
    for (const int32_t mate : mates) clients += R"(,{"id":)" + std::to_string(mate) + "}";
    m_ticket = Field(Post("/match/ticket/create", R"({"QueueName":")" + queue + R"(","Players":[)" + clients +
                                                      R"(],"Param":{"version":)" + std::to_string(version) + "}}"),
                     "TicketId");
}

bool RawClient::HasMatch() const { return Field(Post("/match/ticket/" + m_ticket + "/get", ""), "State") == "5"; }

bool RawClient::JoinMatch(const std::string& map) {
    if (!m_ticket.empty() && !Until([&] { return HasMatch(); })) return false;
    m_map = map;
    if (!Connect(Matches)) return false;
    Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
    if (!Until([&] { return Room.Seed != 0; })) return false;
    Join();
    return Until([&] { return Slot >= 0; });
}

bool RawClient::Enter(const std::vector<RawClient*>& clients, const std::string& queue, const std::string& map) {
    static int s_version = 5000; // used by no other test
    ++s_version;
    for (RawClient* each : clients) each->Search(s_version, queue);
    clients.front()->m_server->Admin(R"({"Act": "fill"})"); // starts the battle before a ticket times out
    for (RawClient* each : clients)
        if (!each->JoinMatch(map)) return false;
    return std::ranges::all_of(clients, [](RawClient* each) {
        return each->Until([&] { return each->Room.State == MatchRoomState::Playing; });
    });
}

void RawClient::Join(int32_t tick) {
    sim::RuntimeConfig config;
    config.Seed = Room.Seed;
    config.Map = AssetRef<SimMap>(AssetIdOf(sim::MapAssetPath(m_map)));
    JoinMessage join;
    join.Tick = tick;
    join.Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
    SendSession(join);
}

bool RawClient::Leave() {
    Send(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket());
    return Until([&] { return !Rewards.empty(); });
}

void RawClient::SendTick(PlayerTickInput input) {
    if (std::exchange(m_sentTick, Tick) == Tick && input.Data.empty()) return; // like the game, at most one per tick
    InputMessage message;
    message.Acknowledged = HasLostState ? 1 : Tick;
    message.Newest = Tick;
    message.First = Tick + 3;
    message.Players.push_back({uint8_t(Slot), {std::move(input)}});
    SendSession(message, false);
}

} // namespace tests
