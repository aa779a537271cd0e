#pragma once
#include <cstdint>

#include "client/framework/logger_manager.h"
#include "common/lifetimes.h"
#include "wire/packet.h"
#include "wire/udp.h"

// Sends packets, for the match and lobby connections.
namespace client::NetworkUtils {

inline auto& RequestCounter = common::PerGame<int32_t>(); // pending requests to the lobby server
void IncRequestCounter();
void DecRequestCounter(); // never below 0

// A shared buffer, overwritten by the next packet.
wire::PacketWriter& Writer();
template <class P>
wire::PacketWriter& WritePacket(uint8_t type, const P& packet) {
    Writer().Reset();
    Writer().Put(type);
    packet.Serialize(Writer());
    return Writer();
}

// Unreliable messages that don't fit into one datagram are sent reliably, in fragments.
void SendBytes(wire::UdpEndpoint& endpoint, int peer, const wire::Bytes& message, wire::UdpDelivery delivery);
template <class T, class P>
void SendTo(wire::UdpEndpoint& endpoint, int peer, T type, const P& packet, wire::UdpDelivery delivery) {
    SendBytes(endpoint, peer, WritePacket(uint8_t(type), packet).Data(), delivery);
}

} // namespace client::NetworkUtils
