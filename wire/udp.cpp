#include "wire/udp.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <ctime>
#include <unordered_map>
#include <utility>

#include "common/errors.h"
#include "common/log.h"

namespace wire {

static constexpr int SocketBuffer = 4'000'000;           // bytes: all that arrives between two calls of Serve
static constexpr QuicTime MaxReadTime = 15'000'000;      // ns: a flood must not keep the endpoint from transmitting
static constexpr QuicTime MaxTransmitDelay = 45'000'000; // ns: longer than a tick, so that ACKs share its packet
static constexpr size_t BatchSize = 32;                  // datagrams per system call
static constexpr int BatchTime = 5;                      // ms for which a server's thread lets datagrams gather
static constexpr int MaxUnanswered = 10;                 // received datagrams that end MaxTransmitDelay early
static constexpr QuicTime Second = 1'000'000'000;        // ns
static constexpr QuicTime ClosingTime = 10 * Second;     // for reliable messages to be acknowledged before the close
static constexpr size_t MaxHandshakes = 500;             // incomplete ones; beyond that, clients get a Retry
static constexpr size_t ConnectionSize = 40'000;         // bytes of memory, roughly
static constexpr int ShutdownTime = 300;                 // ms

// Monotonic, and includes the time while the device is suspended.
static QuicTime Now() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return QuicTime(now.tv_sec) * 1'000'000'000 + QuicTime(now.tv_nsec);
}

static msghdr Head(sockaddr_in& other, iovec& data) { return {&other, sizeof other, &data, 1, nullptr, 0, 0}; }

static bool FindAddress(const std::string& name, in_addr* out) {
    if (inet_pton(AF_INET, name.c_str(), out) == 1) return true;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) {
        errno = EADDRNOTAVAIL;
        return false;
    }
    *out = reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr;
    // Debian gives a machine's own name the address 127.0.1.1, but servers for all networks answer from 127.0.0.1.
    if (ntohl(out->s_addr) == 0x7f000101) out->s_addr = htonl(INADDR_LOOPBACK);
    freeaddrinfo(found);
    return true;
}

// Non-blocking; below 0: errno says why.
static int OpenSocket(const std::string& address, int port, int* given) {
    const int out = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_port = htons(uint16_t(port));
    socklen_t size = sizeof own;
    if (FindAddress(address, &own.sin_addr) && bind(out, reinterpret_cast<sockaddr*>(&own), size) == 0 &&
        getsockname(out, reinterpret_cast<sockaddr*>(&own), &size) == 0) {
        *given = ntohs(own.sin_port);
        return out;
    }
    const int error = errno;
    close(out);
    errno = error;
    return -1;
}

UdpEndpoint::UdpEndpoint(Options options) : m_options(std::move(options)), m_listener(m_options.SecretOf) {
    if (m_options.SecretOf) {
        m_socket = OpenSocket(m_options.Address, m_options.Port, &m_port);
        if (m_socket < 0)
            throw common::InvalidOperationError("The UDP port " + std::to_string(m_options.Port) + " is taken.");
        for (const int kind : {SO_RCVBUF, SO_SNDBUF})
            setsockopt(m_socket, SOL_SOCKET, kind, &SocketBuffer, sizeof SocketBuffer);
    }
    if (!m_options.HasThread) return;
    m_wake = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    m_thread = std::thread([this] { Run(); });
}

UdpEndpoint::~UdpEndpoint() {
    if (m_options.HasThread) {
        m_ends = true;
        uint64_t one = 1;
        (void)!write(m_wake, &one, sizeof one);
        m_thread.join();
        close(m_wake);
    } else {
        CloseAll();
    }
    while (!m_peers.empty()) Erase(m_peers.begin());
    if (m_socket >= 0) close(m_socket);
}

void UdpEndpoint::Push(Command command) {
    if (m_options.HasThread)
        m_gathered.push_back(std::move(command));
    else
        Apply(command);
    if (!m_isGathering) Release();
}
void UdpEndpoint::Release() {
    m_isGathering = false;
    if (!m_options.HasThread) return TransmitAll();
    HandOver(m_gathered);
}
void UdpEndpoint::HandOver(std::vector<Command>& commands) {
    if (commands.empty()) return;
    {
        std::lock_guard lock(m_mutex);
        const bool isAwake = !m_commands.empty();
        std::ranges::move(commands, std::back_inserter(m_commands));
        commands.clear();
        if (isAwake) return;
    }
    uint64_t one = 1;
    (void)!write(m_wake, &one, sizeof one);
}

int UdpEndpoint::Connect(std::string address, int port, const std::string& token) {
    int number = ++m_lastPeer;
    Push({.What = Command::Kind::Connect, .Peer = number, .Text = token, .Address = std::move(address), .Port = port});
    return number;
}
void UdpEndpoint::Answer(int peer, UdpReason refusal) { Push({Command::Kind::Answer, peer, refusal}); }
void UdpEndpoint::Disconnect(int peer, UdpReason reason) { Push({Command::Kind::Disconnect, peer, reason}); }
void UdpEndpoint::Cut(int peer) { Push({Command::Kind::Cut, peer}); }
void UdpEndpoint::Send(int peer, Bytes message, UdpDelivery delivery) {
    Push({Command::Kind::Send, peer, UdpReason::None, delivery, std::move(message)});
}
void UdpEndpoint::SendByAnyThread(const std::vector<int>& peers, const Bytes& message) {
    std::vector<Command> commands;
    for (const int peer : peers)
        commands.push_back({Command::Kind::Send, peer, UdpReason::None, UdpDelivery::Unreliable, message});
    HandOver(commands);
}

void UdpEndpoint::Serve() {
    if (!m_options.HasThread) ServeOnce();
}
bool UdpEndpoint::Poll(UdpEvent& event) {
    if (m_arrived.empty() && !m_isPolling) {
        std::lock_guard lock(m_mutex);
        m_arrived.swap(m_events);
        m_waiting = 0;
    }
    m_isPolling = !m_arrived.empty();
    if (!m_isPolling) return false;
    event = std::move(m_arrived.front());
    m_arrived.pop_front();
    return true;
}
UdpTraffic UdpEndpoint::Traffic() const {
    std::lock_guard lock(m_mutex);
    return m_traffic;
}
void UdpEndpoint::Raise(UdpEvent event) {
    std::lock_guard lock(m_mutex);
    m_waiting += sizeof event + event.Data.size() + (event.What == UdpEvent::Kind::Handshake ? ConnectionSize : 0);
    m_events.push_back(std::move(event));
}

// Run and the UdpEndpoint functions below it run on the endpoint's thread, if it has one.
void UdpEndpoint::Run() {
    std::vector<pollfd> sockets;
    while (!m_ends) {
        sockets = {{m_wake, POLLIN, 0}, {m_socket, POLLIN, 0}}; // poll ignores negative ones
        for (auto each = m_peers.begin(); m_socket < 0 && each != m_peers.end(); ++each)
            sockets.push_back({each->second.Socket, POLLIN, 0});
        const QuicTime now = Now();
        poll(sockets.data(), sockets.size(), m_due <= now ? 0 : int((m_due - now) / 1'000'000) + 1);
        uint64_t count;
        if (sockets[0].revents) (void)!read(m_wake, &count, sizeof count);
        const QuicTime begun = Now();
        ServeOnce();
        const int pause = BatchTime - int((Now() - begun) / 1'000'000);
        if (m_socket >= 0 && pause > 0) poll(nullptr, 0, pause);
    }
    CloseAll();
}
void UdpEndpoint::ServeOnce() {
    if (!ApplyCommands()) ReceiveAll();
    if (m_options.Intercept) ApplyCommands(); // what has been intercepted may go on at once
    TransmitAll();
}
bool UdpEndpoint::ApplyCommands() {
    std::vector<Command> commands;
    bool isFull;
    {
        std::lock_guard lock(m_mutex);
        commands.swap(m_commands);
        m_traffic = m_counted;
        isFull = m_socket >= 0 && m_waiting > m_options.MaxWaiting;
    }
    for (Command& command : commands) Apply(command);
    return isFull;
}
void UdpEndpoint::CloseAll() {
    ServeOnce();
    for (auto& [number, peer] : m_peers) BeginToClose(peer, UdpReason::Left);
    for (int waited = 0; TransmitAll(), waited < ShutdownTime && !m_peers.empty(); waited += 10) {
        poll(nullptr, 0, 10);
        ReceiveAll();
    }
}
void UdpEndpoint::BeginToClose(Peer& peer, UdpReason reason) {
    if (peer.State == Peer::Phase::Closing) return;
    // One client may open any number of connections, each in place of the one before, and acknowledge nothing.
    const QuicTime patience = m_closing++ < m_options.MaxClosing ? ClosingTime : 0;
    peer.State = Peer::Phase::Closing;
    peer.Reason = reason;
    peer.End = Now() + patience;
    peer.Due = m_due = 0;
}

void UdpEndpoint::Open(Command& command) {
    sockaddr_in server{};
    server.sin_family = AF_INET;
    server.sin_port = htons(uint16_t(command.Port));
    const bool isKnown = FindAddress(command.Address, &server.sin_addr);
    int port = 0;
    const int socket = isKnown ? OpenSocket(m_options.Address, 0, &port) : -1;
    if (socket < 0) {
        const std::string problem = isKnown ? std::strerror(errno) : "HostNotFound";
        Raise({.What = UdpEvent::Kind::Error, .Peer = command.Peer, .Text = problem});
        return Raise({.What = UdpEvent::Kind::Disconnected, .Peer = command.Peer});
    }
    m_peers[command.Peer] = {
        .Number = command.Peer,
        .Connection = std::make_unique<QuicConnection>(server, PresharedKey(command.Text), Now()),
        .Socket = socket,
    };
    m_due = 0;
}

void UdpEndpoint::Apply(Command& command) {
    if (command.What == Command::Kind::Connect) return Open(command);
    const auto found = m_peers.find(command.Peer);
    if (found == m_peers.end()) return;
    Peer& peer = found->second;
    peer.Due = m_due = 0;
    switch (command.What) {
    case Command::Kind::Answer:
        if (peer.State != Peer::Phase::AwaitsAnswer) return;
        if (command.Reason != UdpReason::None) return BeginToClose(peer, command.Reason);
        peer.State = Peer::Phase::Open;
        return peer.Connection->Send({std::byte(1)}, true, Now());
    case Command::Kind::Send:
        if (command.Data.size() > MaxReliable)
            return common::SimLog::Error("A message of {0} bytes is too long to be sent.", command.Data.size());
        if (peer.State == Peer::Phase::Open)
            peer.Connection->Send(std::move(command.Data), command.Delivery == UdpDelivery::ReliableOrdered, Now());
        return;
    case Command::Kind::Disconnect:
        return BeginToClose(peer, command.Reason);
    default:
        Erase(found);
        Raise({.What = UdpEvent::Kind::Disconnected, .Peer = command.Peer});
    }
}

void UdpEndpoint::ReceiveAll() {
    if (m_socket >= 0)
        return ReceiveFrom(m_socket, [this](const sockaddr_in& from, Datagram datagram, QuicTime now) {
            if (const QuicConnection* known = m_listener.Find(datagram))
                Receive(*static_cast<Peer*>(known->Owner), from, datagram, now);
            else
                Accept(from, datagram, now);
        });
    for (auto& [number, peer] : m_peers)
        ReceiveFrom(peer.Socket, [&](const sockaddr_in& from, Datagram datagram, QuicTime now) {
            Receive(peer, from, datagram, now);
        });
}

template <class T>
void UdpEndpoint::ReceiveFrom(int socket, T take) {
    uint8_t data[BatchSize][2048];
    sockaddr_in from[BatchSize];
    iovec parts[BatchSize];
    mmsghdr datagrams[BatchSize] = {};
    for (size_t i = 0; i < BatchSize; ++i) {
        parts[i] = {data[i], sizeof data[i]};
        datagrams[i].msg_hdr = Head(from[i], parts[i]);
    }
    const QuicTime begun = Now();
    for (QuicTime now = begun; now - begun < MaxReadTime; now = Now()) {
        const int got = recvmmsg(socket, datagrams, BatchSize, 0, nullptr);
        for (int i = 0; i < got; ++i) {
            m_counted.BytesIn += datagrams[i].msg_len;
            ++m_counted.PacketsIn;
            take(from[i], {data[i], datagrams[i].msg_len}, now);
        }
        if (got < int(BatchSize)) return;
    }
}

void UdpEndpoint::Accept(const sockaddr_in& from, Datagram initial, QuicTime now) try {
    auto send = [this](auto& to, auto datagram) { Gather(to, datagram); };
    const bool isFull = m_handshakes.size() >= MaxHandshakes;
    // A new handshake takes some 0.15 ms, which delays open connections. Beyond the common rate limit, clients have to
    // prove their address, and each address has a rate limit of its own.
    const auto time = int64_t(now / 1000);
    const bool isFrequent = m_accepted.Left(time) < 1;
    const std::string address = std::to_string(from.sin_addr.s_addr);
    if (isFull || isFrequent) {
        if (const Bytes retry = m_listener.Retry(from, initial, now); !retry.empty())
            return send(from, Datagram(reinterpret_cast<const uint8_t*>(retry.data()), retry.size()));
        if (isFrequent && !m_acceptedFrom.CanConsume(address, 1, time)) return; // the client retransmits its Initial
    }
    auto client = std::make_unique<QuicConnection>(m_listener, from, initial, now);
    if (!m_accepted.TryConsume(1, time)) m_acceptedFrom.TryConsume(address, 1, time);
    if (client->IsOver()) return client->Close(0, now, send);
    if (isFull) { // in place of the oldest one of the address with the most, so that no client displaces all others
        std::unordered_map<uint32_t, int> counts;
        for (const auto& handshake : m_handshakes) ++counts[handshake.second];
        const auto countOf = [&](const auto& handshake) { return counts[handshake.second]; };
        Erase(m_peers.find(std::ranges::max_element(m_handshakes, {}, countOf)->first));
    }
    const int number = ++m_lastPeer;
    Peer& peer = m_peers[number] = {.Number = number, .Connection = std::move(client)};
    peer.Connection->Owner = &peer;
    m_due = 0;
    m_handshakes[number] = from.sin_addr.s_addr;
} catch (const common::DataError&) { // not from a client of ours
}

void UdpEndpoint::Receive(Peer& peer, const sockaddr_in& from, Datagram datagram, QuicTime now) {
    QuicConnection& connection = *peer.Connection;
    connection.Receive(from, datagram, now);
    if (connection.IsOpen()) m_handshakes.erase(peer.Number);
    const bool isUrgent = peer.State != Peer::Phase::Open || connection.HasUnsent() || connection.IsOver() ||
                          ++peer.Unanswered >= MaxUnanswered;
    peer.Due = isUrgent ? 0 : std::min(peer.Due, now + MaxTransmitDelay);
    m_due = std::min(m_due, peer.Due);
    if (connection.IsOpen() && !peer.IsServer() && peer.State == Peer::Phase::Opening) {
        peer.State = Peer::Phase::AwaitsAnswer;
        Raise({.What = UdpEvent::Kind::Handshake,
               .Peer = peer.Number,
               .Address = connection.Address().sin_addr.s_addr,
               .Text = connection.Identity()});
    }
    // Frees the vector: a client can let it grow to 2 MB, by sending the first byte of many messages last.
    for (QuicConnection::Message& message : std::exchange(connection.Received, {})) OnMessage(peer, std::move(message));
}

void UdpEndpoint::OnMessage(Peer& peer, QuicConnection::Message message) {
    if (peer.IsServer() && peer.State == Peer::Phase::Opening) {
        if (!message.IsReliable) return; // it has overtaken the server's acceptance
        peer.State = Peer::Phase::Open;
        for (auto each = m_peers.begin(); each != m_peers.end();) {
            if (each->second.State != Peer::Phase::Closing) {
                ++each;
                continue;
            }
            Raise({.What = UdpEvent::Kind::Disconnected, .Peer = each->first});
            each = Erase(each);
        }
        return Raise({.What = UdpEvent::Kind::Connected, .Peer = peer.Number});
    }
    if (peer.State != Peer::Phase::Open ||
        (m_options.Intercept && m_options.Intercept(*this, peer.Number, message.Data)))
        return;
    Raise({.What = UdpEvent::Kind::Received,
           .Peer = peer.Number,
           .Data = std::move(message.Data),
           .Delivery = message.IsReliable ? UdpDelivery::ReliableOrdered : UdpDelivery::Unreliable});
}

QuicConnection::Sender UdpEndpoint::To(const Peer& peer) {
    if (peer.IsServer())
        return [this, &peer](auto& to, auto data) {
            const auto* address = reinterpret_cast<const sockaddr*>(&to);
            if (sendto(peer.Socket, data.data(), data.size(), 0, address, sizeof to) < 0) m_error = errno;
            m_counted.BytesOut += int64_t(data.size());
            ++m_counted.PacketsOut;
        };
    return [this](auto& to, auto data) { Gather(to, data); };
}
void UdpEndpoint::Gather(const sockaddr_in& to, Datagram datagram) {
    m_out.emplace_back(to, datagram);
    if (m_out.size() == BatchSize) SendGathered();
}
void UdpEndpoint::SendGathered() {
    iovec parts[BatchSize];
    mmsghdr datagrams[BatchSize] = {};
    for (size_t i = 0; i < m_out.size(); ++i) {
        Outgoing& out = m_out[i];
        parts[i] = {out.Data, out.Size};
        datagrams[i].msg_hdr = Head(out.To, parts[i]);
        m_counted.BytesOut += int64_t(out.Size);
        ++m_counted.PacketsOut;
    }
    for (size_t sent = 0; sent < m_out.size();) // a datagram that can't be sent is lost
        sent += size_t(std::max(1, sendmmsg(m_socket, datagrams + sent, unsigned(m_out.size() - sent), 0)));
    m_out.clear();
}

bool UdpEndpoint::Transmit(Peer& peer, QuicTime now) {
    QuicConnection& connection = *peer.Connection;
    m_error = 0;
    const bool hasSent = connection.Transmit(now, To(peer));
    peer.Due = (hasSent ? now : std::max(connection.Due(), now)) + MaxTransmitDelay;
    peer.Unanswered = 0;
    const bool isDone = peer.State == Peer::Phase::Closing &&
                        (connection.Unacknowledged() == 0 || !connection.IsOpen() || now >= peer.End);
    if (connection.IsOver() || isDone) return false;
    if (!peer.IsServer()) return connection.Unacknowledged() <= m_options.MaxUnacknowledged;
    // No route to the server: an open connection may recover, a new one is given up.
    if (m_error != 0 && m_error != EAGAIN && peer.State == Peer::Phase::Opening) {
        Raise({.What = UdpEvent::Kind::Error, .Peer = peer.Number, .Text = std::strerror(m_error)});
        return false;
    }
    if (const int ms = connection.RoundTrip();
        peer.State == Peer::Phase::Open && std::exchange(peer.RoundTrip, ms) != ms)
        Raise({.What = UdpEvent::Kind::Latency, .Peer = peer.Number, .Milliseconds = ms});
    return true;
}

void UdpEndpoint::TransmitAll() {
    const QuicTime now = Now();
    const bool isDue = m_due <= now;
    if (isDue) m_due = now + Second;
    for (auto each = m_peers.begin(); isDue && each != m_peers.end();) {
        auto& [number, peer] = *each;
        if (peer.Due > now || Transmit(peer, now)) {
            m_due = std::min(m_due, peer.Due);
            ++each;
            continue;
        }
        QuicConnection& connection = *peer.Connection;
        connection.Close(uint32_t(peer.Reason), now, To(peer));
        // Clients whose handshake is incomplete weren't reported, so their end isn't either.
        if (peer.IsServer() || connection.IsOpen())
            Raise({.What = UdpEvent::Kind::Disconnected,
                   .Peer = number,
                   .Reason = connection.IsRefused() ? UdpReason::WrongKey : UdpReason(connection.Reason())});
        each = Erase(each);
    }
    if (!m_out.empty()) SendGathered();
}

UdpEndpoint::Peers::iterator UdpEndpoint::Erase(Peers::iterator peer) {
    if (peer->second.State == Peer::Phase::Closing) --m_closing;
    if (peer->second.IsServer()) close(peer->second.Socket);
    m_handshakes.erase(peer->first);
    return m_peers.erase(peer);
}

UdpSocket::UdpSocket(const std::string& address, int port) : m_socket(OpenSocket(address, port, &m_port)) {
    if (m_socket < 0)
        throw common::InvalidOperationError("The UDP port " + std::to_string(port) + " of " + address +
                                            " can't be opened: " + std::strerror(errno));
    const int on = 1;
    setsockopt(m_socket, SOL_SOCKET, SO_TIMESTAMP, &on, sizeof on);
}
UdpSocket::~UdpSocket() { close(m_socket); }

std::string UdpSocket::AddressOf(const std::string& host) {
    in_addr address{};
    char text[INET_ADDRSTRLEN] = {};
    if (FindAddress(host, &address)) inet_ntop(AF_INET, &address, text, sizeof text);
    return text;
}

bool UdpSocket::Send(const std::string& address, int port, const Bytes& data) {
    sockaddr_in to{};
    to.sin_family = AF_INET;
    to.sin_port = htons(uint16_t(port));
    if (inet_pton(AF_INET, address.c_str(), &to.sin_addr) != 1) return false;
    ssize_t sent = sendto(m_socket, data.data(), data.size(), 0, reinterpret_cast<sockaddr*>(&to), sizeof to);
    return sent == ssize_t(data.size());
}

static int MillisecondsSinceArrival(msghdr& message) {
    for (cmsghdr* each = CMSG_FIRSTHDR(&message); each; each = CMSG_NXTHDR(&message, each)) {
        if (each->cmsg_level != SOL_SOCKET || each->cmsg_type != SCM_TIMESTAMP) continue;
        timeval arrived;
        std::memcpy(&arrived, CMSG_DATA(each), sizeof arrived);
        using namespace std::chrono;
        const auto then = seconds(arrived.tv_sec) + microseconds(arrived.tv_usec);
        const auto waited = system_clock::now().time_since_epoch() - then;
        return int(std::max<int64_t>(0, duration_cast<milliseconds>(waited).count()));
    }
    return 0;
}

bool UdpSocket::Receive(Datagram& datagram) {
    std::byte buffer[2048];
    alignas(cmsghdr) char notes[CMSG_SPACE(sizeof(timeval))];
    sockaddr_in from{};
    iovec data{buffer, sizeof buffer};
    msghdr message = Head(from, data);
    message.msg_control = notes;
    message.msg_controllen = sizeof notes;
    const ssize_t got = recvmsg(m_socket, &message, 0);
    if (got < 0) return false;
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &from.sin_addr, text, sizeof text);
    datagram = {text, ntohs(from.sin_port), Bytes(buffer, buffer + got), MillisecondsSinceArrival(message)};
    return true;
}

} // namespace wire
