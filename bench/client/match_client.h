#pragma once
#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "lockstep/assets/asset.h"
#include "server/battles/match_rooms.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"
#include "wire/udp.h"

// A client that sends inputs as the game does, but simulates nothing. It has a socket of its own, as a real one has,
// and polls it once per tick: waking a thread for each packet would count as the server's time.
class MatchClient {
  public:
    MatchClient(const std::string& token, int port, lockstep::SessionSetup setup)
        : m_setup(std::move(setup)), m_peer(m_endpoint.Connect("127.0.0.1", port, token)) {}
    void Tick() {
        m_endpoint.Serve();
        for (wire::UdpEvent event; m_endpoint.Poll(event);) Take(event);
        if (m_slot >= 0) SendInput();
    }
    int Confirmed() const { return m_confirmed; } // the latest tick
    bool IsPlaying() const { return m_confirmed > 60; }

  private:
    void Take(const wire::UdpEvent& event) {
        using namespace wire;
        using lockstep::SessionMessage;
        if (event.What == UdpEvent::Kind::Connected)
            m_endpoint.Send(m_peer, {std::byte(MatchPacketType::JoinRoom)}, UdpDelivery::ReliableOrdered);
        if (event.What != UdpEvent::Kind::Received) return;
        PacketReader reader(event.Data);
        MatchPacketType type{};
        reader.Get(type);
        if (type == MatchPacketType::JoinRoom) {
            lockstep::JoinMessage join;
            join.Tick = 1;
            join.Setup = m_setup;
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
        Send(input, wire::UdpDelivery::Unreliable);
    }
    template <class M>
    void Send(M& message, wire::UdpDelivery delivery) {
        wire::PacketWriter writer;
        writer.Put(wire::MatchPacketType::GameEvent);
        wire::GameEventPacket{uint8_t(M::Code), lockstep::EncodeMessage(message), {}}.Serialize(writer);
        m_endpoint.Send(m_peer, writer.Data(), delivery);
    }

    const lockstep::SessionSetup m_setup;
    wire::UdpEndpoint m_endpoint{{.HasThread = false}};
    const int m_peer;
    int m_slot = -1, m_confirmed = 1;
};

struct OpenedBattle {
    struct Person {
        int32_t User;
        std::string Token;
    };
    std::vector<Person> People; // guests who may join it
    lockstep::SessionSetup Setup;
};
// Opens a match room with this many people, and bots in the other places.
inline OpenedBattle OpenBattle(server::Services& services, const server::GameMode& mode, int people) {
    OpenedBattle out;
    std::vector<server::Seat> seats(size_t(mode.TotalPlayers()));
    for (size_t i = 0; i < seats.size(); ++i) {
        seats[i].Team = int32_t(i) / mode.TeamSize;
        if (i >= size_t(people)) continue;
        auto in = services.Accounts.ResumeSession("");
        seats[i].User = in.Account->Data.UserId;
        out.People.push_back({seats[i].User, in.AccessToken});
    }
    services.Matches->Open(mode, seats);
    sim::RuntimeConfig config;
    config.Seed = services.Matches->All().back()->Packet().Seed;
    config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(sim::MapAssetPath(mode.MapName)));
    out.Setup = {sim::Frame::MaxPlayers, 30, 30, sim::RuntimeConfig::ToByteArray(config)};
    return out;
}
