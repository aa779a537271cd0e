#pragma once
#include <atomic>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

struct _ENetEvent;
struct _ENetHost;
struct _ENetPeer;

// Connections over UDP, reliable where it is asked for, and single datagrams.
namespace engine {

using Bytes = std::vector<std::byte>;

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
        Key,          // somebody wants in, and Data is his key: Answer him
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

// One port with its connections, for client and server. A thread of its own keeps them alive, however long the caller
// is busy; what happened is handed over by Poll. All calls are for one thread at a time.
class UdpEndpoint {
  public:
    static constexpr size_t MaxUnreliable = 1172, MaxReliable = 70'000; // bytes of a message
    static constexpr size_t MaxPeers = 3583; // of a port that listens: the library numbers them with 12 bits
    struct Options {
        std::string Address = "0.0.0.0"; // whose port is opened
        int Port = 0;                    // 0: any
        bool Listens = false;
        size_t Peers = 8;
        size_t MostUntaken = 5'000'000; // bytes that may wait for a caller who takes them slowly
        int MostMessages = 0;           // a second, of each caller; 0: any number
        bool HasThread = true;          // without one the caller serves it, some hundred times a second
    };
    UdpEndpoint() : UdpEndpoint(Options{}) {}
    explicit UdpEndpoint(Options options); // InvalidOperationError: the port is taken
    ~UdpEndpoint();                        // tells the others

    int Port() const { return m_port; } // of who listens: others have a new one for each connection
    // Gives the connection's number at once; how it goes is told by events. An earlier connection that is closing is
    // always reported as Disconnected before a later one as Connected.
    int Connect(std::string address, int port, std::string key);
    void Answer(int peer, UdpReason refusal); // to a Key; None lets him in
    void Send(int peer, Bytes message, UdpDelivery delivery);
    void Disconnect(int peer, UdpReason reason = UdpReason::Left); // once all that was sent before has arrived
    void Cut(int peer);                                            // without a word, as when a phone goes off
    void Expect(uint32_t address);        // somebody there is known: he is heard, however many others call
    void ExpectKey(std::string_view key); // so is whoever calls with it,
    void ForgetKey(std::string_view key); // no longer
    void Serve();                         // without a thread: all that is due
    bool Poll(UdpEvent& event);           // false: nothing more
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
        std::string Text = {}; // address
        int Port = 0;
    };
    struct Peer {
        _ENetPeer* Enet = nullptr;
        bool IsOut = false; // we called
        enum class Phase : uint8_t { Opening, AwaitsAnswer, Open, Closing } State = Phase::Opening;
        std::string Key = {};
        uint32_t Since = 0, Measured = 0, Closed = 0;
        bool WasIn = false;
        size_t UnderWay = 4;            // commands that he may have to acknowledge at once: more, once he does
        std::deque<Bytes> Untaken = {}; // reliable messages that wait until he has taken those before
        size_t UntakenBytes = 0;
        UdpReason Reason = UdpReason::None; // of the end that follows them
        bool IsAnswered = false;            // whom we called has heard us
    };
    void Push(Order order);
    void Release();
    void Raise(UdpEvent event);
    bool OpenPort(); // false: it is taken
    void Run();
    void Turn();
    void Read();
    static int Intercept(_ENetHost* host, _ENetEvent*); // 1: the library needn't see the datagram
    bool IsHeard(uint32_t address, uint16_t port);
    bool MaySay(_ENetPeer& peer) const;
    bool HasTimeFor(size_t place, double messages);
    bool IsExpected(uint32_t address) const;
    bool IsExpectedCall(const uint8_t* data, size_t size);
    void Take(const _ENetEvent& event);
    void FailOpening(const char* text);
    void LookAtAll();
    bool TakesTooLong(const Peer& peer) const;
    bool KeepsWaiting(const Peer& peer) const;
    void CountCalls();
    void CountTraffic();
    void SayGoodbye();
    void Apply(Order& order);
    void Open(Order& order);
    void OnConnect(_ENetPeer* enet);
    void OnDisconnect(_ENetPeer* enet, UdpReason reason);
    void MakeRoom();
    void OnReceive(int number, Bytes data, UdpDelivery delivery);
    void SendInTurn(Peer& peer, Order& order);
    void HandOver(Peer& peer);
    void Close(Peer& peer, UdpReason reason);
    void End(int number, UdpReason reason);
    void Fail(int number, std::string text);
    void Look(int number, Peer& peer);
    void SendNow(_ENetPeer* enet, const void* data, size_t size, UdpDelivery delivery);

    Options m_options;
    _ENetHost* m_host = nullptr;
    int m_port = 0;
    int m_wake = -1;
    std::atomic<int> m_lastPeer = 0;
    bool m_isGathering = false;
    std::vector<Order> m_gathered;  // the caller's, as the next
    std::deque<UdpEvent> m_arrived; // taken over, and not polled yet
    std::map<int, Peer> m_peers;    // the thread's
    uint32_t m_seen[4] = {};
    uint32_t m_looked = 0;                                // ms
    std::map<std::pair<uint32_t, uint16_t>, int> m_calls; // of late, by sender
    std::vector<std::pair<uint32_t, double>> m_said; // by place: whose connection, seconds until which it is enough
    uint32_t m_comers = 0;
    uint32_t m_read = 0;                                    // ms: when that began last
    std::unordered_set<uint32_t> m_expected;                // addresses
    std::unordered_map<uint32_t, uint32_t> m_expectedCalls; // when they were last heard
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
    int m_socket;
    int m_port = 0;
};

} // namespace engine
