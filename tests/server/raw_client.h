#pragma once
#include <functional>
#include <string>
#include <vector>

#include "lockstep/session/protocol.h"
#include "server/game_server.h"
#include "wire/match_packets.h"
#include "wire/udp.h"

namespace tests {

// A client without the game, for tests: it speaks the server's protocols and can send anything.
class RawClient {
  public:
    // Signs up as a guest, or with a name and a password.
    explicit RawClient(int port, std::string address = "0.0.0.0", const std::string& name = "");
    explicit RawClient(server::GameServer& server, std::string address = "0.0.0.0", const std::string& name = "")
        : RawClient(server.Port(), std::move(address), name) {
        m_server = &server;
    }
    std::string Post(const std::string& path, const std::string& body) const;

    enum Service { Teams = 2, Matches = 3 }; // the port, counted from that of HTTP
    bool Connect(Service service);
    void Serve(); // reads the received packets
    bool Until(const std::function<bool()>& test, int milliseconds);
    bool Until(const std::function<bool()>& test) { return Until(test, Patience); }

    // Starts matchmaking. Only players with the same version are matched.
    void Search(int version, const std::string& queue = "battle_royale_single", const std::vector<int32_t>& mates = {});
    bool HasMatch() const;
    // Waits for the match of this client or its team, then joins the battle and its session.
    bool JoinMatch(const std::string& map = "Harbour");
    // Takes these clients into one battle and its session.
    static bool Enter(const std::vector<RawClient*>& clients, const std::string& queue = "battle_royale_single",
                      const std::string& map = "Harbour");
    void Join(int32_t tick = 1);
    bool Leave(); // waits for the reward, too
    template <class M>
    void SendSession(M message, bool isReliable = true) { // sends a session message
        const auto bytes = lockstep::EncodeMessage(message);
        Send(wire::MatchPacketType::GameEvent, wire::GameEventPacket{uint8_t(M::Code), bytes, {}},
             isReliable || bytes.size() > 1100);
    }
    // Sends one tick's input, as far ahead as the game does. It acknowledges all ticks before, unless HasLostState.
    void SendTick(lockstep::PlayerTickInput input);
    template <class T, class P>
    void Send(T type, const P& packet, bool isReliable = true) {
        wire::PacketWriter writer;
        writer.Put(type);
        packet.Serialize(writer);
        SendBytes(writer.Data(), isReliable);
    }
    void SendBytes(const wire::Bytes& bytes, bool isReliable = true);

    int Patience = DefaultPatience(); // ms that the client waits for the server
    int32_t Id = 0;
    std::string Token, Session;            // Session: to sign in again with
    int Peer = 0;                          // 0: not connected
    int Connections = 0;                   // lost so far
    int Slot = -1;                         // in the session; -1: not joined
    int Tick = 1;                          // the latest confirmed one
    bool HasLostState = false;             // as after a restart, until it gets a snapshot
    size_t Received = 0;                   // bytes
    std::vector<wire::Bytes> LobbyPackets; // received from the lobby's port
    wire::MatchRoomPacket Room;
    std::vector<lockstep::SnapshotMessage> Pieces; // of received snapshots
    std::vector<lockstep::MismatchMessage> Mismatches;
    std::vector<wire::SettlePlayerPacket> Rewards;
    int ForgedCommands = 0; // confirmed ticks with commands in this client's name, which sends none

  private:
    static int DefaultPatience();
    void Take(const wire::Bytes& data);
    void TakeSession(const wire::GameEventPacket& packet);

    server::GameServer* m_server = nullptr;
    const int m_port; // the HTTP port
    Service m_service = Matches;
    int m_newest = 0;   // the latest connection; the server closes earlier ones
    int m_sentTick = 0; // the tick of the latest input
    std::string m_ticket;
    std::string m_map;
    wire::UdpEndpoint m_endpoint;
};

} // namespace tests
