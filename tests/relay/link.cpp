#include "tests/relay/link.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <stdexcept>

namespace tests {
namespace {

using Queue = std::shared_ptr<std::deque<Bytes>>;

class MemoryDatagrams final : public Datagrams {
  public:
    MemoryDatagrams(Queue out, Queue in) : m_out(std::move(out)), m_in(std::move(in)) {}
    void Send(std::span<const std::byte> datagram) override { m_out->emplace_back(datagram.begin(), datagram.end()); }
    bool Receive(Bytes& datagram) override {
        if (m_in->empty()) return false;
        datagram = std::move(m_in->front());
        m_in->pop_front();
        return true;
    }

  private:
    Queue m_out, m_in;
};

class UdpDatagrams final : public Datagrams {
  public:
    UdpDatagrams() : m_socket(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        int size = 1 << 20;
        setsockopt(m_socket, SOL_SOCKET, SO_RCVBUF, &size, sizeof size);
        if (m_socket < 0 || bind(m_socket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
            throw std::runtime_error("no socket on 127.0.0.1");
    }
    ~UdpDatagrams() override { close(m_socket); }
    void ConnectTo(const UdpDatagrams& other) {
        sockaddr_in address{};
        socklen_t size = sizeof address;
        getsockname(other.m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        if (connect(m_socket, reinterpret_cast<sockaddr*>(&address), size) != 0)
            throw std::runtime_error("can't connect");
    }
    void Send(std::span<const std::byte> datagram) override {
        (void)!send(m_socket, datagram.data(), datagram.size(), 0);
    }
    bool Receive(Bytes& datagram) override {
        datagram.resize(65536);
        ssize_t size = recv(m_socket, datagram.data(), datagram.size(), 0);
        if (size < 0) return false;
        datagram.resize(size_t(size));
        return true;
    }

  private:
    int m_socket;
};

constexpr size_t HeadBytes = 10; // header: kind, sequence number, event code
constexpr size_t Window = 64;    // unacknowledged reliable messages sent at a time

} // namespace

DatagramPair MakeMemoryPair() {
    Queue a = std::make_shared<std::deque<Bytes>>(), b = std::make_shared<std::deque<Bytes>>();
    return {std::make_unique<MemoryDatagrams>(a, b), std::make_unique<MemoryDatagrams>(b, a)};
}

DatagramPair MakeUdpPair() {
    auto a = std::make_unique<UdpDatagrams>(), b = std::make_unique<UdpDatagrams>();
    a->ConnectTo(*b);
    b->ConnectTo(*a);
    return {std::move(a), std::move(b)};
}

void Link::Put(Kind kind, uint64_t number, uint8_t code, std::span<const std::byte> message) {
    Bytes datagram(HeadBytes + message.size());
    datagram[0] = std::byte(kind);
    std::memcpy(&datagram[1], &number, 8);
    datagram[9] = std::byte(code);
    if (!message.empty()) std::memcpy(&datagram[HeadBytes], message.data(), message.size());
    if (kind == Kind::Reliable)
        m_unacknowledged[number] = {std::move(datagram), -1'000'000'000};
    else
        Transmit(std::move(datagram));
}

void Link::Send(uint8_t code, std::span<const std::byte> message, bool reliable) {
    Put(reliable ? Kind::Reliable : Kind::Plain, reliable ? m_next++ : 0, code, message);
}

void Link::Transmit(Bytes datagram) {
    bool lost = int(m_random() % 100) < m_faults.Loss;
    int64_t delay = m_faults.Delay + (m_faults.Jitter ? int64_t(m_random() % uint32_t(m_faults.Jitter + 1)) : 0);
    if (!lost && !IsCut) m_inFlight.emplace(m_now + delay * 1000, std::move(datagram));
}

void Link::Service(int64_t now, const Handler& handler) {
    m_now = now;
    Bytes datagram;
    while (m_end->Receive(datagram)) {
        if (IsCut || datagram.size() < HeadBytes) continue;
        m_heard = now;
        uint64_t number;
        std::memcpy(&number, &datagram[1], 8);
        auto message = std::span<const std::byte>(datagram).subspan(HeadBytes);
        switch (Kind(datagram[0])) {
        case Kind::Plain:
            handler(uint8_t(datagram[9]), message);
            break;
        case Kind::Reliable:
            if (number >= m_expected && number < m_expected + Window) m_early.emplace(number, datagram);
            while (!m_early.empty() && m_early.begin()->first == m_expected) {
                Bytes next = std::move(m_early.begin()->second);
                m_early.erase(m_early.begin());
                ++m_expected;
                handler(uint8_t(next[9]), std::span<const std::byte>(next).subspan(HeadBytes));
            }
            Put(Kind::Acknowledge, m_expected, 0, {});
            break;
        case Kind::Acknowledge:
            m_unacknowledged.erase(m_unacknowledged.begin(), m_unacknowledged.lower_bound(number));
            break;
        case Kind::Ping:
            Put(Kind::Pong, number, 0, {});
            break;
        case Kind::Pong:
            m_roundTrip = (m_roundTrip + now - int64_t(number)) / 2;
            break;
        }
    }
    if (now - m_pinged >= 250'000) {
        m_pinged = now;
        Put(Kind::Ping, uint64_t(now), 0, {});
    }
    size_t sent = 0;
    for (auto& [number, pending] : m_unacknowledged) {
        if (++sent > Window) break;
        if (now - pending.Sent < std::max<int64_t>(m_roundTrip * 3 / 2, 30'000)) continue;
        pending.Sent = now;
        Transmit(pending.Datagram);
    }
    while (!m_inFlight.empty() && m_inFlight.begin()->first <= now) {
        m_end->Send(m_inFlight.begin()->second);
        m_inFlight.erase(m_inFlight.begin());
    }
}

} // namespace tests
