#include "tools/server/echo.h"

namespace tools {

static constexpr int MostAtOnce = 500; // battles wait meanwhile

Echo::Echo(Services& services, int port) : m_services(services) {
    m_nodes.emplace_back(new Node{engine::UdpSocket(services.Options.Address, port)});
    for (const ServerOptions::Node& node : services.Options.Nodes)
        m_nodes.emplace_back(new Node{engine::UdpSocket(node.Address, Port()), node.Delay});
}

void Echo::Serve() {
    int64_t now = ServerClock::Steady() / 1000;
    for (auto& node : m_nodes) {
        engine::UdpSocket::Datagram datagram;
        for (int i = 0; i < MostAtOnce && node->Socket.Receive(datagram); ++i) {
            if (datagram.Data.size() != 8) continue;
            auto rule = m_services.Faults.Take("echo", 0);
            if (rule && rule->Do != "delay") continue;
            node->Late.push_back({now + node->Delay + (rule ? rule->Ms : 0), datagram});
        }
        std::erase_if(node->Late, [&](const Node::Waiting& late) {
            if (late.Due > now) return false;
            engine::Bytes answer = late.Datagram.Data;
            answer.push_back({}); // so that it is no request: another server's echo would answer it, and so on for ever
            node->Socket.Send(late.Datagram.Address, late.Datagram.Port, answer);
            return true;
        });
    }
}

} // namespace tools
