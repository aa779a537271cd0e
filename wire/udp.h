#pragma once
#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "wire/quic.h"

// Connections over UDP, reliable where it is asked for, and single datagrams.
namespace wire {

enum class UdpDelivery : uint8_t {
    Unreliable,      // may be lost, come late or twice
    ReliableOrdered, // of any size up to UdpEndpoint::MaxReliable
};
constexpr std::string_view EnumText(UdpDelivery delivery) {
    return delivery == UdpDelivery::Unreliable ? "Unreliable" : "ReliableOrdered";
}

// Why the other side closed a connection, or didn't open it.
enum class UdpReason : int32_t { None, WrongKey, Full, TooLate, Left };

struct UdpEvent {
    enum class Kind : uint8_t {
        Key,          // a client has proved that it has the token whose hash is in Text: Answer it
        Connected,    // the key was taken
        Disconnected, // also after a connection that never stood
        Error,        // of the network itself, as Text; Disconnected follows
        Received,
        Latency, // Milliseconds, measured anew
    } What = Kind::Received;
    int Peer = 0; // a number that is never used again
    Bytes Data = {};
    uint32_t Address = 0;                                // of whom a key comes from, as four bytes of the network
    UdpDelivery Delivery = UdpDelivery::ReliableOrdered; // of what was received
    UdpReason Reason = UdpReason::None;
    int Milliseconds = 0; // the mean round trip
    std::string Text = {};
};

struct UdpTraffic {
    int64_t BytesIn = 0, BytesOut = 0, PacketsIn = 0, PacketsOut = 0; // datagrams, without IP and UDP heads
};

// The connections of a client, or of a server on its port. A thread of its own keeps them alive, however long the
// caller is busy; what happened is handed over by Poll. All calls are for one thread at a time.
class UdpEndpoint {
  public:
    static constexpr size_t MaxUnreliable = QuicConnection::MaxUnreliable, MaxReliable = QuicConnection::MaxReliable;
    struct Options {
        std::string Address = "0.0.0.0";       // its own
        int Port = 0;                          // a server's; 0: any
        QuicPort::SecretOf SecretOf = {};      // of the keys with which clients may call; without it this is a client
        size_t MostUnacknowledged = 5'000'000; // bytes for a client; one who takes them slower is disconnected
        bool HasThread = true;                 // without one the caller serves it, some hundred times a second
    };
    UdpEndpoint() : UdpEndpoint(Options{}) {}
    explicit UdpEndpoint(Options options); // InvalidOperationError: the port is taken
    ~UdpEndpoint();                        // tells the others

    int Port() const { return m_port; } // 0: it has none, as a client
    // Gives the connection's number at once; how it goes is told by events. An earlier connection that is closing is
    // always reported as Disconnected before a later one as Connected.
    int Connect(std::string address, int port, const std::string& token);
    void Answer(int peer, UdpReason refusal); // to a Key; None lets him in
    void Send(int peer, Bytes message, UdpDelivery delivery);
    void Disconnect(int peer, UdpReason reason = UdpReason::Left); // once all that was sent before has arrived
    void Cut(int peer);                                            // without a word, as when a phone goes off
    void Serve();                                                  // without a thread: all that is due
    bool Poll(UdpEvent& event);                                    // false: nothing more
    UdpTraffic Traffic() const;

    // While one lives, nothing goes out: many messages together cost less.
    class Batch {
      public:
        explicit Batch(UdpEndpoint& endpoint) : m_endpoint(endpoint) { m_endpoint.m_isGathering = true; }
        ~Batch() { m_endpoint.Release(); }
        Batch(const Batch&) = delete;

      private:
        UdpEndpoint& m_endpoint;
    };

  private:
    struct Order {
        enum class Kind : uint8_t { Connect, Answer, Send, Disconnect, Cut } What = Kind::Send;
        int Peer = 0;
        UdpReason Reason = UdpReason::None;
        UdpDelivery Delivery = UdpDelivery::ReliableOrdered;
        Bytes Data = {};
        std::string Text = {}; // token
        std::string Address = {};
        int Port = 0;
    };
    struct Peer {
        int Number = 0;
        std::unique_ptr<QuicConnection> Connection = nullptr;
        int Socket = -1; // to a server; below 0: it is a client
        enum class Phase : uint8_t { Opening, AwaitsAnswer, Open, Closing } State = Phase::Opening;
        UdpReason Reason = UdpReason::None; // to close with, once all is acknowledged
        QuicTime End = 0;                   // or at this time
        QuicTime Due = 0;                   // when to transmit at the latest; 0: something came, or is to be sent
        int Unanswered = 0;                 // packets that came since we have transmitted
        int RoundTrip = -1;                 // ms, as told last
        bool IsServer() const { return Socket >= 0; }
    };
    using Peers = std::map<int, Peer>;
    void Push(Order order);
    void Release();
    void Raise(UdpEvent event);
    void Run();
    void Turn();
    void SayGoodbye();
    void Apply(Order& order);
    void Open(Order& order);
    void BeginToClose(Peer& peer, UdpReason reason);
    void ReceiveAll();
    template <class T>
    void ReceiveFrom(int socket, T take);
    void Accept(const sockaddr_in& from, Datagram call, QuicTime now);
    void Receive(Peer& peer, const sockaddr_in& from, Datagram datagram, QuicTime now);
    void OnMessage(Peer& peer, QuicConnection::Message message);
    void TransmitAll();
    bool Transmit(Peer& peer, QuicTime now); // false: the connection is over
    QuicConnection::Sender To(const Peer& peer);
    void Gather(const sockaddr_in& to, Datagram datagram); // a server's, for one call
    void SendGathered();
    Peers::iterator Erase(Peers::iterator peer);

    Options m_options;
    int m_socket = -1, m_port = 0, m_wake = -1; // the first two are a server's
    std::atomic<int> m_lastPeer = 0;
    bool m_isGathering = false;
    std::vector<Order> m_gathered;  // the caller's, as the next
    std::deque<UdpEvent> m_arrived; // taken over, and not polled yet
    QuicPort m_connections;         // the thread's, as the next
    Peers m_peers;
    QuicTime m_due = 0;      // of all peers, the first
    size_t m_handshakes = 0; // that clients have begun
    std::vector<std::pair<sockaddr_in, std::vector<uint8_t>>> m_out;
    int m_error = 0; // of the last datagram that couldn't be sent
    UdpTraffic m_counted;
    mutable std::mutex m_mutex;
    std::vector<Order> m_orders;
    std::deque<UdpEvent> m_events;
    UdpTraffic m_traffic;
    std::atomic<bool> m_ends = false;
    std::thread m_thread;
};

// Single datagrams without a connection. Sending and receiving never wait.
class UdpSocket {
  public:
    explicit UdpSocket(const std::string& address = "0.0.0.0", int port = 0); // InvalidOperationError: it is taken
    ~UdpSocket();
    UdpSocket(const UdpSocket&) = delete;

    struct Datagram {
        std::string Address; // as numbers
        int Port = 0;
        Bytes Data;
        int Waited = 0; // ms between its arrival and this call, which may come late
    };
    int Port() const { return m_port; }
    // As numbers, of a host that is perhaps written as a name: that one may take a while. Empty: nobody knows it.
    static std::string AddressOf(const std::string& host);
    bool Send(const std::string& address, int port, const Bytes& data); // false: no such address, or no way there
    bool Receive(Datagram& datagram);                                   // false: nothing there

  private:
    int m_port = 0;
    int m_socket;
};

} // namespace wire
