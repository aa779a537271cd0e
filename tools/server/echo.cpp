#include "tools/server/echo.h"

#include <chrono>
#include <utility>

namespace tools {

static constexpr size_t MostWaiting = 500; // battles wait meanwhile
static constexpr int MostFromOne = 50;

Echo::Echo(Services& services, int port) : m_services(services) {
    m_nodes.emplace_back(new Node{engine::UdpSocket(services.Options.Address, port)});
    for (const ServerOptions::Node& node : services.Options.Nodes)
        m_nodes.emplace_back(new Node{engine::UdpSocket(node.Address, Port()), node.Delay});
    m_reader = std::thread([this] { Read(); });
}
Echo::~Echo() {
    m_ends = true;
    m_reader.join();
}

void Echo::Read() {
    engine::UdpSocket::Datagram datagram;
    while (!m_ends) {
        bool isIdle = true;
        for (auto& node : m_nodes)
            while (!m_ends && node->Socket.Receive(datagram)) {
                isIdle = false;
                if (datagram.Data.size() != 8) continue;
                std::lock_guard lock(m_lock);
                if (node->Came.size() >= MostWaiting || ++node->From[datagram.Address] > MostFromOne) continue;
                node->Came.push_back(datagram);
            }
        if (isIdle) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

void Echo::Serve() {
    int64_t now = ServerClock::Steady() / 1000;
    for (auto& node : m_nodes) {
        std::deque<engine::UdpSocket::Datagram> came;
        {
            std::lock_guard lock(m_lock);
            came.swap(node->Came), node->From.clear();
        }
        for (engine::UdpSocket::Datagram& each : came) {
            auto rule = m_services.Faults.Take("echo", 0);
            if (rule && rule->Do != "delay") continue;
            node->Late.push_back({now + node->Delay + (rule ? rule->Ms : 0), std::move(each)});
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
