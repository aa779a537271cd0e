#include "server/network/echo.h"

#include <unistd.h>

#include <chrono>
#include <utility>

namespace server {

static constexpr size_t MaxWaiting = 500; // datagrams that a test delays or drops

Echo::Echo(Services& services, int port) : m_services(services), m_socket(services.Options.Address, port) {
    m_reader = std::thread([this] { Read(); });
}
Echo::~Echo() {
    m_ends = true;
    m_reader.join();
}

void Echo::Answer(const wire::UdpSocket::Datagram& question) {
    wire::Bytes answer = question.Data;
    answer.push_back({}); // 9 bytes, or two echoes with spoofed addresses would answer each other forever
    m_socket.Send(question.Address, question.Port, answer);
}

void Echo::Read() {
    (void)!nice(5); // of this thread only: battles have priority
    wire::UdpSocket::Datagram datagram;
    while (!m_ends) {
        if (!m_socket.Receive(datagram)) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        } else if (datagram.Data.size() == 8 && !m_hasFaults) {
            Answer(datagram);
        } else if (datagram.Data.size() == 8) {
            std::lock_guard lock(m_lock);
            if (m_received.size() < MaxWaiting) m_received.push_back(datagram);
        }
    }
}

void Echo::Serve() {
    m_hasFaults = !m_services.Faults.Rules.empty();
    const int64_t now = ServerClock::Steady() / 1000;
    std::deque<wire::UdpSocket::Datagram> came;
    {
        std::lock_guard lock(m_lock);
        came.swap(m_received);
    }
    for (wire::UdpSocket::Datagram& each : came) {
        auto rule = m_services.Faults.Match("echo", 0);
        if (rule && rule->Do != "delay") continue;
        m_delayed.push_back({now + (rule ? rule->Ms : 0), std::move(each)});
    }
    std::erase_if(m_delayed, [&](const Waiting& late) {
        if (late.Due > now) return false;
        Answer(late.Datagram);
        return true;
    });
}

} // namespace server
