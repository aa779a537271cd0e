#pragma once
#include <algorithm>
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

#include "common/rate_limiter.h"
#include "wire/quic.h"

// Connections with reliable and unreliable messages over UDP, and plain datagrams.
namespace wire {

enum class UdpDelivery : uint8_t {
    Unreliable,      // may be lost or overtaken; up to UdpEndpoint::MaxUnreliable bytes
    ReliableOrdered, // up to UdpEndpoint::MaxReliable bytes
};
constexpr std::string_view EnumText(UdpDelivery delivery) {
    return delivery == UdpDelivery::Unreliable ? "Unreliable" : "ReliableOrdered";
}

// Why the peer closed or refused a connection. WrongKey: unknown or expired token; Full: the server has no place left
// for this client's address; TooLate: unused; Left: closed normally.
enum class UdpReason : int32_t { None, WrongKey, Full, TooLate, Left };

struct UdpEvent {
    enum class Kind : uint8_t {
        Handshake,    // at the server: complete, and the client waits for Answer
        Connected,    // at the client: the server has accepted it
        Disconnected, // or the attempt to connect has failed
        Error,        // of the network; Disconnected follows
        Received,
        Latency, // the round trip has changed
    } What = Kind::Received;
    int Peer = 0; // unique for the life of the endpoint
    Bytes Data = {};
    uint32_t Address = 0; // of a Handshake: the client's, in network byte order
    UdpDelivery Delivery = UdpDelivery::ReliableOrdered;
    UdpReason Reason = UdpReason::None;
    int Milliseconds = 0;  // smoothed round trip
    std::string Text = {}; // of a Handshake: the identity; of an Error: the message
};

struct UdpTraffic {
    int64_t BytesIn = 0, BytesOut = 0, PacketsIn = 0, PacketsOut = 0; // without IP and UDP headers
};

// All connections of a client, or of a server's port. A thread keeps them alive while the caller is busy; Poll returns
// what happened. Only one thread at a time may call.
class UdpEndpoint {
  public:
    static constexpr size_t MaxUnreliable = QuicConnection::MaxUnreliable, MaxReliable = QuicConnection::MaxReliable;
    struct Options {
        std::string Address = "0.0.0.0";      // local
        int Port = 0;                         // to listen on; 0: any
        QuicListener::SecretOf SecretOf = {}; // looks up clients' pre-shared keys; empty: this is a client
        size_t MaxUnacknowledged = 5'000'000; // bytes; a client with more is disconnected
        size_t MaxClosing = 1000;             // connections; others end without waiting for acknowledgements
        // Bytes of events that wait for Poll. With more, nothing is received: the kernel drops datagrams, and peers
        // retransmit their reliable messages.
        size_t MaxWaiting = 4'000'000;
        bool HasThread = true; // false: the caller runs Serve, some hundred times a second
        // Called with each message as it arrives, by the endpoint's thread. True: Poll doesn't return it.
        std::function<bool(UdpEndpoint& endpoint, int peer, const Bytes& message)> Intercept = {};
    };
    UdpEndpoint() : UdpEndpoint(Options{}) {}
    explicit UdpEndpoint(Options options); // InvalidOperationError: the port is taken
    ~UdpEndpoint();                        // closes all connections

    int Port() const { return m_port; } // 0 for a client
    // Returns the peer's number at once; events follow. An earlier connection that is closing is always reported as
    // Disconnected before a later one as Connected.
    int Connect(std::string address, int port, const std::string& token);
    void Answer(int peer, UdpReason refusal); // to a Handshake; None accepts the client
    void Send(int peer, Bytes message, UdpDelivery delivery);
    // To each peer, unreliable. Only for an endpoint with a thread.
    void SendByAnyThread(const std::vector<int>& peers, const Bytes& message);
    void Disconnect(int peer, UdpReason reason = UdpReason::Left); // once all reliable messages are acknowledged
    void Cut(int peer);                                            // without notifying the peer
    void Serve();               // receives and transmits; only for an endpoint without a thread
    bool Poll(UdpEvent& event); // false: no more events had arrived before the first call
    UdpTraffic Traffic() const;

    // Holds messages back for its lifetime: sending many together costs less.
    class Batch {
      public:
        explicit Batch(UdpEndpoint& endpoint) : m_endpoint(endpoint) { m_endpoint.m_isGathering = true; }
        ~Batch() { m_endpoint.Release(); }
        Batch(const Batch&) = delete;

      private:
        UdpEndpoint& m_endpoint;
    };

  private:
    struct Command {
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
        int Socket = -1; // of a connection to a server; below 0: the peer is a client
        enum class Phase : uint8_t { Opening, AwaitsAnswer, Open, Closing } State = Phase::Opening;
        UdpReason Reason = UdpReason::None; // for the close, once all is acknowledged
        QuicTime End = 0;                   // latest time of the close
        QuicTime Due = 0;                   // latest time of the next Transmit; 0: now
        int Unanswered = 0;                 // datagrams received since the last Transmit
        int RoundTrip = -1;                 // ms, last reported
        bool IsServer() const { return Socket >= 0; }
    };
    struct Outgoing { // a datagram; needs no allocation of its own
        Outgoing(const sockaddr_in& to, Datagram datagram) : To(to), Size(datagram.size()) {
            std::ranges::copy(datagram, Data);
        }
        sockaddr_in To;
        size_t Size;
        uint8_t Data[QuicConnection::MaxDatagram];
    };
    using Peers = std::map<int, Peer>;
    void Push(Command command);
    void Release();
    void HandOver(std::vector<Command>& commands); // to the endpoint's thread
    void Raise(UdpEvent event);
    void Run();
    void ServeOnce();
    bool ApplyCommands(); // returns whether too many events wait for Poll
    void CloseAll();
    void Apply(Command& command);
    void Open(Command& command);
    void BeginToClose(Peer& peer, UdpReason reason);
    void ReceiveAll();
    template <class T>
    void ReceiveFrom(int socket, T take);
    void Accept(const sockaddr_in& from, Datagram initial, QuicTime now);
    void Receive(Peer& peer, const sockaddr_in& from, Datagram datagram, QuicTime now);
    void OnMessage(Peer& peer, QuicConnection::Message message);
    void TransmitAll();
    bool Transmit(Peer& peer, QuicTime now); // false: the connection has ended
    QuicConnection::Sender To(const Peer& peer);
    void Gather(const sockaddr_in& to, Datagram datagram); // for one sendmmsg
    void SendGathered();
    Peers::iterator Erase(Peers::iterator peer);

    Options m_options;
    int m_socket = -1, m_port = 0, m_wake = -1; // a server's socket and port; eventfd that wakes the thread
    std::atomic<int> m_lastPeer = 0;
    // Used by the caller's thread.
    bool m_isGathering = false;
    std::vector<Command> m_gathered; // for m_commands
    std::deque<UdpEvent> m_arrived;  // from m_events, not polled yet
    bool m_isPolling = false;        // the last call of Poll has returned an event
    // Used by the endpoint's thread.
    QuicListener m_listener;
    Peers m_peers;
    QuicTime m_due = 0;                           // earliest Due of all peers
    std::map<int, uint32_t> m_handshakes;         // addresses of clients whose handshake is incomplete, by peer
    common::TokenBucket m_accepted{500, 1000};    // new handshakes of all clients
    common::RateLimiter m_acceptedFrom{500, 100}; // new handshakes beyond m_accepted, by proven address
    size_t m_closing = 0;                         // connections that wait for acknowledgements before their close
    std::vector<Outgoing> m_out;                  // for the next sendmmsg
    int m_error = 0;                              // errno of the last datagram that couldn't be sent
    UdpTraffic m_counted;
    // Shared by both threads, guarded by m_mutex.
    mutable std::mutex m_mutex;
    std::vector<Command> m_commands;
    std::deque<UdpEvent> m_events;
    size_t m_waiting = 0; // bytes in m_events
    UdpTraffic m_traffic;

    std::atomic<bool> m_ends = false;
    std::thread m_thread;
};

// Plain datagrams, without a connection. Sending and receiving never block.
class UdpSocket {
  public:
    explicit UdpSocket(const std::string& address = "0.0.0.0", int port = 0); // InvalidOperationError: can't be opened
    ~UdpSocket();
    UdpSocket(const UdpSocket&) = delete;

    struct Datagram {
        std::string Address; // numeric
        int Port = 0;
        Bytes Data;
        int Waited = 0; // ms between its arrival and Receive
    };
    int Port() const { return m_port; }
    // The numeric address of a host, whose name may take seconds to resolve. Empty: unknown host.
    static std::string AddressOf(const std::string& host);
    bool Send(const std::string& address, int port, const Bytes& data); // false: no numeric address, or no route
    bool Receive(Datagram& datagram);                                   // false: none has arrived

  private:
    int m_port = 0;
    int m_socket;
};

} // namespace wire
