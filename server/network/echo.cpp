#include "server/network/echo.h"

#include <unistd.h>

#include <chrono>
#include <utility>

namespace server {

static constexpr size_t MaxWaiting = 500; // datagrams that a test delays or drops

Echo::Echo(Services& services, int port) : m_services(services) {
    m_nodes.emplace_back(new Node{wire::UdpSocket(services.Options.Address, port)});
    for (const ServerOptions::Node& node : services.Options.Nodes)
        m_nodes.emplace_back(new Node{wire::UdpSocket(node.Address, Port()), node.Delay});
    m_reader = std::thread([this] { Read(); });
}
Echo::~Echo() {
    m_ends = true;
    m_reader.join();
}

void Echo::Answer(Node& node, const wire::UdpSocket::Datagram& question) {
    wire::Bytes answer = question.Data;
    answer.push_back({}); // 9 bytes, or two echoes with spoofed addresses would answer each other forever
    node.Socket.Send(question.Address, question.Port, answer);
}

void Echo::Read() {
    (void)!nice(5); // of this thread only: battles have priority
    wire::UdpSocket::Datagram datagram;
    while (!m_ends) {
        bool isIdle = true;
        for (auto& node : m_nodes) {
            if (!node->Socket.Receive(datagram)) continue;
            isIdle = false;
            if (datagram.Data.size() != 8) continue;
            if (node->Delay == 0 && !m_hasFaults) {
                Answer(*node, datagram);
                continue;
            }
            std::lock_guard lock(m_lock);
            if (node->Received.size() < MaxWaiting) node->Received.push_back(datagram);
        }
        if (isIdle) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

void Echo::Serve() {
    m_hasFaults = !m_services.Faults.Rules.empty();
    const int64_t now = ServerClock::Steady() / 1000;
    for (auto& node : m_nodes) {
        std::deque<wire::UdpSocket::Datagram> came;
        {
            std::lock_guard lock(m_lock);
            came.swap(node->Received);
        }
        for (wire::UdpSocket::Datagram& each : came) {
            auto rule = m_services.Faults.Match("echo", 0);
            if (rule && rule->Do != "delay") continue;
            node->Delayed.push_back({now + node->Delay + (rule ? rule->Ms : 0), std::move(each)});
        }
        std::erase_if(node->Delayed, [&](const Node::Waiting& late) {
            if (late.Due > now) return false;
            Answer(*node, late.Datagram);
            return true;
        });
    }
}

} // namespace server
