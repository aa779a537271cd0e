#pragma once
#include <vector>

#include "engine/net/udp.h"
#include "tools/server/services.h"

namespace tools {

// Sends every datagram of 8 bytes back, with another byte behind them: the game measures by it how far away a node is.
class Echo {
  public:
    Echo(Services& services, int port);
    int Port() const { return m_nodes.front()->Socket.Port(); }
    void Serve();

  private:
    struct Node {
        engine::UdpSocket Socket;
        int Delay = 0; // ms
        struct Waiting {
            int64_t Due;
            engine::UdpSocket::Datagram Datagram;
        };
        std::vector<Waiting> Late = {};
    };
    Services& m_services;
    std::vector<std::unique_ptr<Node>> m_nodes;
};

} // namespace tools
