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

// Sends every datagram of 8 bytes back, with another byte behind them: the game measures by it how far away a node is.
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
        std::deque<wire::UdpSocket::Datagram> Came = {};
        struct Waiting {
            int64_t Due;
            wire::UdpSocket::Datagram Datagram;
        };
        std::vector<Waiting> Late = {};
    };
    void Read();
    static void Answer(Node& node, const wire::UdpSocket::Datagram& question);

    Services& m_services;
    std::vector<std::unique_ptr<Node>> m_nodes;
    std::mutex m_lock; // for what came
    std::atomic<bool> m_ends = false, m_hasFaults = true;
    // The system keeps only some hundred datagrams, which a stranger sends in a moment: others' would get lost. So most
    // are answered as they come.
    std::thread m_reader;
};

} // namespace server
