#pragma once
#include <atomic>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

#include "server/accounts/services.h"
#include "wire/udp.h"

namespace server {

// Ping server: answers each datagram of 8 bytes with the same bytes and one more. Clients measure the round trip by it.
class Echo {
  public:
    Echo(Services& services, int port);
    ~Echo();
    int Port() const { return m_socket.Port(); }
    void Serve();

  private:
    void Read();
    void Answer(const wire::UdpSocket::Datagram& question);

    Services& m_services;
    wire::UdpSocket m_socket;
    std::mutex m_lock; // for m_received
    std::deque<wire::UdpSocket::Datagram> m_received;
    struct Waiting {
        int64_t Due; // ms
        wire::UdpSocket::Datagram Datagram;
    };
    std::vector<Waiting> m_delayed;
    std::atomic<bool> m_ends = false, m_hasFaults = true;
    // Answers most datagrams without waiting for Serve: the socket's buffer holds only some hundred, so a flood would
    // push out those of other clients.
    std::thread m_reader;
};

} // namespace server
