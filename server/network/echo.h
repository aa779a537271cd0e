#pragma once
#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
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
    int Port() const { return m_nodes.front()->Socket.Port(); }
    void Serve();

  private:
    struct Node {
        wire::UdpSocket Socket;
        int Delay = 0; // ms
        std::deque<wire::UdpSocket::Datagram> Received = {};
        struct Waiting {
            int64_t Due; // ms
            wire::UdpSocket::Datagram Datagram;
        };
        std::vector<Waiting> Delayed = {};
    };
    void Read();
    static void Answer(Node& node, const wire::UdpSocket::Datagram& question);

    Services& m_services;
    std::vector<std::unique_ptr<Node>> m_nodes;
    std::mutex m_lock; // for Received
    std::atomic<bool> m_ends = false, m_hasFaults = true;
    // Answers most datagrams without waiting for Serve: the socket's buffer holds only some hundred, so a flood would
    // push out those of other clients.
    std::thread m_reader;
};

} // namespace server
