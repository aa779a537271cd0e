#include "tests/relay/room.h"

#include <algorithm>

#include "lockstep/session/replay.h"

namespace tests {

using namespace lockstep;

struct RelayRoom::Connection {
    std::string User;
    Link Peer, Server;
    std::shared_ptr<Connection> Next = nullptr; // the connection that replaced this one
};

class RelayRoom::Communicator final : public SessionCommunicator {
  public:
    Communicator(RelayRoom& room, std::shared_ptr<Connection> connection)
        : m_room(room), m_connection(std::move(connection)) {}
    int RoundTripTime() const override { return m_connection->Peer.RoundTripTime(); }
    void Service() override {
        if (m_connection->Next) m_connection = m_connection->Next;
        m_connection->Peer.Service(m_room.Now, [this](uint8_t code, std::span<const std::byte> message) {
            Bytes bytes(message.begin(), message.end());
            if (m_room.Intercept && !m_room.Intercept(m_connection->User, false, code, bytes)) return;
            if (m_listener) m_listener(code, bytes);
        });
    }
    void OnDestroy() override { m_connection->Peer.IsCut = true; }
    void RaiseEvent(uint8_t code, std::span<const std::byte> message, bool reliable,
                    std::span<const int32_t>) override {
        if (IsConnected()) m_connection->Peer.Send(code, message, reliable);
    }
    void AddEventListener(Listener listener) override { m_listener = std::move(listener); }
    bool IsConnected() const override { return m_connection->Peer.IsConnected(); }
    int LocalPLayerId() const override { return -1; }
    void RemoveEventListener() override { m_listener = {}; }

  private:
    RelayRoom& m_room;
    std::shared_ptr<Connection> m_connection;
    Listener m_listener;
};

RelayRoom::RelayRoom(RelayOptions options, Wire wire)
    : Relay(std::move(options),
            [this](int connection, SessionMessage code, std::span<const std::byte> message, bool reliable) {
                m_connections[size_t(connection)]->Server.Send(uint8_t(code), message, reliable);
            }),
      m_wire(wire) {}

RelayRoom::~RelayRoom() = default;

std::unique_ptr<SessionCommunicator> RelayRoom::Connect(std::string user, Faults faults) {
    return std::make_unique<Communicator>(*this, MakeConnection(std::move(user), faults));
}

std::shared_ptr<RelayRoom::Connection> RelayRoom::MakeConnection(std::string user, Faults faults) {
    DatagramPair pair = m_wire == Wire::Udp ? MakeUdpPair() : MakeMemoryPair();
    uint32_t seed = uint32_t(m_connections.size()) * 2 + 1;
    m_connections.push_back(std::make_shared<Connection>(
        Connection{user, Link(std::move(pair.first), faults, seed), Link(std::move(pair.second), faults, seed + 1)}));
    Relay.Connect(user);
    return m_connections.back();
}

std::shared_ptr<RelayRoom::Connection> RelayRoom::NewestOf(const std::string& user) const {
    return *std::find_if(m_connections.rbegin(), m_connections.rend(),
                         [&](const auto& connection) { return connection->User == user; });
}

void RelayRoom::SetCut(const std::string& user, bool isCut) { NewestOf(user)->Peer.IsCut = isCut; }

void RelayRoom::Reconnect(const std::string& user, Faults faults) {
    auto old = NewestOf(user);
    old->Peer.IsCut = true;
    old->Next = MakeConnection(user, faults);
}

void RelayRoom::Follow(std::unique_ptr<FrameSharedContext> context, std::unique_ptr<FrameCore> frame) {
    m_context = std::move(context);
    m_frame = std::move(frame);
    m_frame->Start();
}

void RelayRoom::Advance(int64_t microseconds) {
    Now += microseconds;
    for (size_t i = 0; i < m_connections.size(); ++i) {
        Connection& connection = *m_connections[i];
        connection.Server.Service(Now, [&](uint8_t code, std::span<const std::byte> message) {
            Bytes bytes(message.begin(), message.end());
            if (!Intercept || Intercept(connection.User, true, code, bytes)) Relay.Receive(int(i), code, bytes);
        });
    }
    Relay.Advance(Now);
    while (m_frame && m_frame->Number() < Relay.Tick() - HostDelay) {
        const int tick = m_frame->Number() + 1;
        if (const uint64_t checksum = Replay(*m_frame, Relay.TickAt(tick))) Relay.SetChecksum(tick, checksum);
        if (tick % 300 == 0) Relay.SetState({tick, m_frame->Serialize()});
    }
    if (m_frame && Relay.WantsState()) Relay.SetState({m_frame->Number(), m_frame->Serialize()});
}

} // namespace tests
