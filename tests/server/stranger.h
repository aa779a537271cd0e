#pragma once
#include <functional>
#include <string>
#include <vector>

#include "lockstep/session/protocol.h"
#include "server/game_server.h"
#include "wire/match_packets.h"
#include "wire/udp.h"

namespace tests {

// Somebody on the network without the game, who sends what he likes.
class Stranger {
  public:
    // New: a guest, or somebody with a name and a password.
    explicit Stranger(int port, std::string address = "0.0.0.0", const std::string& name = "");
    explicit Stranger(server::GameServer& server, std::string address = "0.0.0.0", const std::string& name = "")
        : Stranger(server.Port(), std::move(address), name) {
        m_server = &server;
    }
    std::string Post(const std::string& path, const std::string& body) const;

    enum Service { Teams = 2, Matches = 3 }; // by their ports
    bool Connect(Service service);
    void Serve(); // reads what has come
    bool Until(const std::function<bool()>& test, int milliseconds);
    bool Until(const std::function<bool()>& test) { return Until(test, Patience); }

    // Only those of one version meet.
    void Search(int version, const std::string& queue = "battle_royale_single", const std::vector<int32_t>& mates = {});
    bool IsFound() const;
    bool Follow(const std::string& map = "Harbour"); // into the battle that was found, by him or by his team
    // These come into one battle of theirs, and into its session.
    static bool Enter(const std::vector<Stranger*>& people, const std::string& queue = "battle_royale_single",
                      const std::string& map = "Harbour");
    void Join(int32_t tick = 1);
    bool GiveUp(); // he has fallen, says he, and gets his reward
    template <class M>
    void Say(M message, bool isReliable = true) { // in the session
        const auto bytes = lockstep::EncodeMessage(message);
        Send(wire::MatchPacketType::GameEvent, wire::GameEventPacket{uint8_t(M::Code), bytes, {}},
             isReliable || bytes.size() > 1100);
    }
    // One tick of his own, as much ahead as the game's; the ticks before it are acknowledged, unless he lacks them all.
    void SayTick(lockstep::PlayerTickInput input);
    template <class T, class P>
    void Send(T type, const P& packet, bool isReliable = true) {
        wire::PacketWriter writer;
        writer.Put(type);
        packet.Serialize(writer);
        SendBytes(writer.Data(), isReliable);
    }
    void SendBytes(const wire::Bytes& bytes, bool isReliable = true);

    int Patience = 30'000; // ms
    int32_t Id = 0;
    std::string Token, Session;    // the second one for coming again
    int Peer = 0;                  // 0: he isn't connected
    int Connections = 0;           // that he has lost
    int Slot = -1;                 // in the session
    int Tick = 1;                  // the newest confirmed one
    bool LacksAll = false;         // his program has begun anew, and no state came to it yet
    size_t Received = 0;           // bytes
    std::vector<wire::Bytes> Told; // by the teams' port
    wire::MatchRoomPacket Room;
    std::vector<lockstep::SnapshotMessage> Pieces; // of snapshots that came to him
    std::vector<lockstep::WantedMessage> Wanted;   // snapshots that he is asked for
    std::vector<lockstep::MismatchMessage> Mismatches;
    std::vector<wire::SettlePlayerPacket> Rewards;
    int SpokenFor = 0; // confirmed ticks with commands of his; he has sent none

  private:
    void Take(const wire::Bytes& data);
    void TakeSession(const wire::GameEventPacket& packet);

    server::GameServer* m_server = nullptr;
    const int m_port; // of HTTP
    Service m_service = Matches;
    int m_newest = 0; // connection; the server closes those before it
    int m_said = 0;   // tick
    std::string m_ticket;
    std::string m_map;
    wire::UdpEndpoint m_endpoint;
};

} // namespace tests
