#include "client/net/network_utils.h"

#include <algorithm>

namespace client::NetworkUtils {

using namespace wire;

void IncRequestCounter() { ++RequestCounter; }
void DecRequestCounter() { RequestCounter = std::max(0, RequestCounter - 1); }

PacketWriter& Writer() {
    static PacketWriter writer;
    return writer;
}

void SendBytes(UdpEndpoint& endpoint, int peer, const Bytes& message, UdpDelivery delivery) {
    // Long reliable messages, such as player lists and results, are expected: no warning.
    if (delivery == UdpDelivery::Unreliable && message.size() > UdpEndpoint::MaxUnreliable) {
        if (LoggerManager::IsOpenUWarm)
            LoggerManager::UWarn(common::Format("method: {0}, Msg too long: {1}/{2}", EnumText(delivery),
                                                message.size(), UdpEndpoint::MaxUnreliable));
        delivery = UdpDelivery::ReliableOrdered;
    }
    endpoint.Send(peer, message, delivery);
}

} // namespace client::NetworkUtils
