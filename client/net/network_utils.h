#pragma once
#include <cstdint>

#include "client/framework/logger_manager.h"
#include "common/lasting.h"
#include "wire/packet.h"
#include "wire/udp.h"

// What the match connection and the team rooms share.
namespace client::NetworkUtils {

using namespace wire;

inline auto& RequestCounter = common::PerGame<int32_t>(); // requests to the team rooms that wait for their answer
void IncRequestCounter();
void DecRequestCounter(); // never below 0

// Written anew with each packet: the next one takes its place.
PacketWriter& Writer();
template <class P>
PacketWriter& WritePacket(uint8_t type, const P& packet) {
    Writer().Reset();
    Writer().Put(type);
    packet.Serialize(Writer());
    return Writer();
}

// Sends what doesn't fit into one datagram reliably, in pieces.
void SendBytes(UdpEndpoint& endpoint, int peer, const Bytes& message, UdpDelivery delivery);
template <class T, class P>
void SendTo(UdpEndpoint& endpoint, int peer, T type, const P& packet, UdpDelivery delivery) {
    SendBytes(endpoint, peer, WritePacket(uint8_t(type), packet).Data(), delivery);
}

} // namespace client::NetworkUtils
