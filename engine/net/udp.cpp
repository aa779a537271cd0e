#include "engine/net/udp.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <enet/time.h>
#include <linux/filter.h>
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
#include <tuple>
#include <utility>

#include "common/errors.h"
#include "common/log.h"

// The library's own is the time of day: as soon as a phone corrected that, its player would be thrown out of his
// battle. This one goes on while the device sleeps.
enet_uint32 enet_time_get() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return enet_uint32(now.tv_sec * 1000 + now.tv_nsec / 1'000'000);
}

namespace engine {
namespace {

constexpr uint32_t KeyTime = 3000;    // ms that a caller has for his key
constexpr size_t MaxKeyless = 256;    // callers who haven't shown theirs, once places are few; they take nobody's
constexpr size_t AlwaysFree = 256;    // places
constexpr size_t FewFree = 64;        // of them
constexpr uint32_t WayBack = 300;     // ms that a caller's answer may take, however many call
constexpr uint32_t AnswerTime = 1000; // ms in which a caller who hasn't proved where he is may be answered again
constexpr int MostEvents = 10'000;    // of a turn: whoever sends more than can be read doesn't hold up all else
// Nor does whoever sends more than can be read in so many ms: a third of the time since the last turn, at least and at
// most. With many players a turn takes longer.
constexpr uint32_t ReadTime = 5, LongestRead = 15;
// Every network takes it whole. Pieces of longer ones would need the system's memory for these, which anybody can fill.
constexpr enet_uint32 LongestDatagram = UdpEndpoint::MaxUnreliable + 28; // with what the library adds
constexpr int Buffer = 4'000'000;     // bytes of what comes between two turns of a port that listens,
constexpr int OutBuffer = 8'000'000;  // and of what goes out at once: what the line hasn't taken by then would be lost
constexpr uint32_t CallsAgain = 1000; // ms; who isn't there is given up later
constexpr int GoodbyeTime = 300;      // ms that the end of an endpoint may take
constexpr uint32_t DeadAfter = 6000;  // ms without any acknowledgement
constexpr int32_t ClosedAfter = 1000; // ms without an answer to the end itself: who closes, too, may never give one
constexpr int32_t LongestEnd = 10'000, LongestRefusal = 2000; // ms that whoever takes it slowly has for all before it
constexpr uint32_t LookPause = 10;                            // ms between two looks at all connections
constexpr uint32_t Slept = DeadAfter; // ms between them: the device was asleep, and the others have given it up
constexpr uint32_t CallsTime = 100;   // ms in which so many calls are heard:
constexpr int CallsOfPort = 25, CallsOfAddress = 100, MostCalls = 500;
// Each who keeps us waiting counts as so many calls of his address; a few are left for his neighbours.
constexpr int CallsOfSilent = 3, MostOfSilent = CallsOfAddress - 2;
constexpr size_t MostExpected = 100'000; // addresses; then all are learnt anew
// What a connection may send that has to wait for something before it, which may never come.
constexpr size_t MaxWaitingBytes = 256 * 1024, MaxWaitingMessages = 128;
constexpr size_t MostWaiting = 50'000'000; // bytes of all; then each may have few
// What waits for somebody who takes it slowly stays here: the library walks through all that it has whenever it sends.
constexpr size_t BesideEach = 64;                    // bytes of memory
constexpr size_t HandedOver = 32, MostUnderWay = 64; // commands
constexpr uint32_t Silence = 250;                    // ms without any acknowledgement of what waits for one
constexpr uint32_t SecondResend = 100;               // ms after the first, at the earliest
constexpr size_t MostTogether = 300'000'000;         // bytes for all; then each may have only a
constexpr size_t FewerThen = 20;                     // twentieth of the usual

void SetTimeout(ENetPeer* peer) { enet_peer_timeout(peer, 32, DeadAfter / 2, DeadAfter); }
void SetUp(ENetPeer* peer) {
    enet_peer_throttle_configure(peer, 5000, 32, 0); // else packets are dropped whenever the round trip varies
    // He could say that his datagrams are shorter: the library makes reliable pieces of what is longer, which would
    // gather there without end.
    peer->mtu = LongestDatagram;
    SetTimeout(peer);
}

// Whatever he says of his line, all that is handed over goes out at once: the library walks through what waits whenever
// it sends anything to anybody.
void OpenWindow(ENetPeer& peer) {
    peer.packetThrottle = peer.packetThrottleLimit = ENET_PEER_PACKET_THROTTLE_SCALE;
    peer.windowSize = 1u << 26;
}

// The library doubles the wait before each resend without end, and looks at its time-outs only when one is due. After a
// gap the whole channel would stand for many seconds, and a dead server would be noticed after twice the time. Who is
// silent is sent one command at a time: he may be gone, or never have been where he says. So is who only seems to
// answer and takes nothing, or answers so late that he gets most things more than once.
void LimitResends(ENetPeer& peer) {
    // Whose network stood still for a moment seems far away afterwards. What is lost then has to come again before he
    // is given up.
    const enet_uint32 limit =
        std::clamp<enet_uint32>(2 * (peer.roundTripTime + 4 * peer.roundTripTimeVariance), 500, DeadAfter / 4);
    auto forEach = [&sent = peer.sentReliableCommands](auto&& look) {
        for (ENetListNode* node = enet_list_begin(&sent); node != enet_list_end(&sent); node = enet_list_next(node))
            look(*reinterpret_cast<ENetOutgoingCommand*>(node));
    };
    constexpr int ManyAttempts = 5;
    const bool isSilent = peer.earliestTimeout != 0 && enet_time_get() - peer.earliestTimeout > Silence;
    constexpr enet_uint32 SomeResends = 50; // in the ten seconds for which the library counts them
    const bool isLate = peer.packetsLost > SomeResends && peer.packetsLost > peer.packetsSent / 2;
    const ENetOutgoingCommand* only = nullptr;
    forEach([&](const ENetOutgoingCommand& command) {
        if (!only || command.sendAttempts > only->sendAttempts) only = &command;
    });
    if (only && !isSilent && !isLate && only->sendAttempts < ManyAttempts) only = nullptr;
    forEach([&](ENetOutgoingCommand& command) {
        if (only && &command != only) {
            command.roundTripTimeout = std::max<enet_uint32>(command.roundTripTimeout, 2 * DeadAfter);
        } else if (command.sendAttempts > 1 && command.roundTripTimeout < SecondResend) {
            command.roundTripTimeout = SecondResend;
        } else if (command.roundTripTimeout > limit) {
            command.roundTripTimeout = limit;
            enet_uint32 due = command.sentTime + limit;
            if (ENET_TIME_LESS(due, peer.nextTimeout)) peer.nextTimeout = due;
        }
    });
    if (only) peer.nextTimeout = only->sentTime + only->roundTripTimeout; // else it looks through all each time
}

bool FindAddress(const std::string& name, in_addr* out) {
    if (inet_pton(AF_INET, name.c_str(), out) == 1) return true;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return errno = EADDRNOTAVAIL, false;
    *out = reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr;
    freeaddrinfo(found);
    return true;
}

bool IsLonger(const ENetList& list, size_t size) {
    const ENetListNode* each = list.sentinel.next;
    for (; each != &list.sentinel && size > 0; --size) each = each->next;
    return each != &list.sentinel;
}
// Small messages take memory, too, and the library counts only what stands in them.
bool HasTooManyWaiting(const ENetPeer& peer, size_t most = MaxWaitingMessages) {
    return std::any_of(peer.channels, peer.channels + peer.channelCount, [most](const ENetChannel& channel) {
        return IsLonger(channel.incomingReliableCommands, most) || IsLonger(channel.incomingUnreliableCommands, most);
    });
}

// What the library has for him: all that is handed over to it makes fewer pieces.
bool HasTooManyAhead(const ENetPeer& peer) {
    constexpr size_t MostPieces = 5000;
    return IsLonger(peer.outgoingCommands, MostPieces) || IsLonger(peer.sentReliableCommands, MostPieces);
}

// The library cuts every message alike, but takes one for whole when each piece has come, however little is in it. What
// they left out would show others' secrets that stood in the memory before.
bool IsSoundPiece(const ENetProtocolSendFragment& piece) {
    constexpr uint64_t Whole = UdpEndpoint::MaxUnreliable;
    const uint64_t total = ntohl(piece.totalLength), from = ntohl(piece.fragmentNumber) * Whole;
    return total <= UdpEndpoint::MaxReliable && ntohl(piece.fragmentCount) == (total + Whole - 1) / Whole &&
           from < total && ntohl(piece.fragmentOffset) == from &&
           ntohs(piece.dataLength) == std::min(Whole, total - from);
}

// What a datagram takes to read, in messages: an acknowledgement takes a small part of one. Below 0: it asks for too
// much. The library looks through all that waits for each command, and makes memory for as many pieces as a message is
// said to have. It puts no more than 32 commands in a datagram itself.
double CostOf(const uint8_t* data, size_t size) {
    constexpr double OfAcknowledgement = 1. / 32;
    double cost = 0;
    const bool hasTime = size >= 2 && (data[0] & 0x80);
    size_t at = hasTime ? 4 : 2;
    for (size_t commands = 0; at + sizeof(ENetProtocolCommandHeader) <= size; ++commands) {
        if (commands == ENET_PROTOCOL_MAXIMUM_PACKET_COMMANDS) return -1;
        ENetProtocol command{};
        std::memcpy(&command, data + at, std::min(size - at, sizeof command));
        const int kind = command.header.command & ENET_PROTOCOL_COMMAND_MASK;
        if (kind == ENET_PROTOCOL_COMMAND_NONE || kind >= ENET_PROTOCOL_COMMAND_COUNT) return -1;
        at += enet_protocol_command_size(command.header.command);
        cost += kind == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE ? OfAcknowledgement : 1;
        switch (kind) {
        case ENET_PROTOCOL_COMMAND_ACKNOWLEDGE: // one that wants another is answered each time
            if (command.header.command & ENET_PROTOCOL_COMMAND_FLAG_ACKNOWLEDGE) return -1;
            break;
        // Without a number of his own he wouldn't have to tell ours, and behind it he could say how far away he is.
        case ENET_PROTOCOL_COMMAND_CONNECT:
            if (ntohs(command.connect.outgoingPeerID) >= ENET_PROTOCOL_MAXIMUM_PEER_ID || at != size) return -1;
            break;
        case ENET_PROTOCOL_COMMAND_SEND_RELIABLE:
            at += ntohs(command.sendReliable.dataLength);
            break;
        case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE:
            at += ntohs(command.sendUnreliable.dataLength);
            break;
        case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED:
            at += ntohs(command.sendUnsequenced.dataLength);
            break;
        case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
        case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
            if (!IsSoundPiece(command.sendFragment)) return -1;
            at += ntohs(command.sendFragment.dataLength);
        }
    }
    return cost;
}

bool IsBusy(const ENetPeer& peer, size_t underWay) {
    return IsLonger(peer.outgoingCommands, std::min(HandedOver, underWay)) ||
           IsLonger(peer.sentReliableCommands, underWay);
}

// What can't be any of the library's datagrams costs a turn each. The system drops it, and whatever comes from port 0:
// nothing can be sent there, and the library stops at each message that can't.
void DropNonsense(int socket) {
    constexpr uint32_t Head = 8, Least = Head + 4, Most = Head + ENET_PROTOCOL_MAXIMUM_MTU;
    sock_filter steps[] = {BPF_STMT(BPF_LD | BPF_W | BPF_LEN, 0),
                           BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, Least, 0, 3),
                           BPF_JUMP(BPF_JMP | BPF_JGT | BPF_K, Most, 2, 0),
                           BPF_STMT(BPF_LD | BPF_H | BPF_ABS, 0), // the sender's port
                           BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, 0, 0, 1),
                           BPF_STMT(BPF_RET | BPF_K, 0),
                           BPF_STMT(BPF_RET | BPF_K, UINT32_MAX)};
    const sock_fprog filter{uint16_t(std::size(steps)), steps};
    setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter);
}

bool IsReadable(const ENetHost& host) {
    pollfd socket{host.socket, POLLIN, 0};
    return poll(&socket, 1, 0) > 0;
}

size_t FreePlaces(const ENetHost& host) {
    return size_t(std::count_if(host.peers, host.peers + host.peerCount,
                                [](const ENetPeer& peer) { return peer.state == ENET_PEER_STATE_DISCONNECTED; }));
}
uint32_t Waited(const ENetPeer& peer) { // ms since he was first answered
    if (peer.earliestTimeout != 0) return enet_time_get() - peer.earliestTimeout;
    const ENetList& sent = peer.sentReliableCommands;
    if (sent.sentinel.next == &sent.sentinel) return 0;
    return enet_time_get() - reinterpret_cast<const ENetOutgoingCommand*>(sent.sentinel.next)->sentTime;
}
// One datagram makes a caller, who may be anywhere: he is answered twice, and has to prove by then that he is where he
// says. Of too many those go whose address has many, then those whom nobody expects, and of equals those who have
// waited longest: a proof takes no more than the way there and back.
template <class IsExpected>
void MakeRoomForUnproved(ENetHost& host, IsExpected&& isExpected) {
    std::unordered_map<uint32_t, std::vector<ENetPeer*>> callers;
    for (ENetPeer* each = host.peers; each != host.peers + host.peerCount; ++each) {
        if (each->state != ENET_PEER_STATE_ACKNOWLEDGING_CONNECT) continue;
        enet_peer_timeout(each, 32, AnswerTime, AnswerTime);
        callers[each->address.host].push_back(each);
    }
    size_t free = FreePlaces(host);
    if (free >= AlwaysFree) return;
    // They are many, nobody expects them, how many they are, how long they have waited.
    using Rank = std::tuple<bool, bool, size_t, uint32_t>;
    constexpr size_t Many = 5;
    std::vector<std::pair<Rank, const std::vector<ENetPeer*>*>> all;
    for (const auto& [address, his] : callers)
        all.push_back({{his.size() > Many, !isExpected(address), his.size(), Waited(*his.front())}, &his});
    std::ranges::sort(all, std::greater(), [](const auto& entry) { return entry.first; });
    for (const auto& [rank, his] : all) {
        const bool mayBeOnHisWay = his->size() == 1 && std::get<3>(rank) < WayBack;
        if (free >= (mayBeOnHisWay ? FewFree : AlwaysFree)) return;
        free += his->size();
        for (ENetPeer* each : *his) enet_peer_reset(each);
    }
}

int NumberOf(ENetPeer* peer) { return int(reinterpret_cast<intptr_t>(peer->data)); }
void SetNumber(ENetPeer* peer, int number) { peer->data = reinterpret_cast<void*>(intptr_t(number)); }

// What a call tells of the key that will follow.
uint32_t CallWith(std::string_view key) {
    uint32_t hash = 2166136261;
    for (char each : key) hash = (hash ^ uint8_t(each)) * 16777619;
    return hash;
}

} // namespace

static void EnlargeBuffers(int socket) {
    struct {
        int Kind, Forced; // the second is for root only
        int Bytes;
        const char* Setting;
    } constexpr buffers[] = {{SO_RCVBUF, SO_RCVBUFFORCE, Buffer, "rmem_max"},
                             {SO_SNDBUF, SO_SNDBUFFORCE, OutBuffer, "wmem_max"}};
    for (const auto& each : buffers) {
        if (setsockopt(socket, SOL_SOCKET, each.Forced, &each.Bytes, sizeof each.Bytes) == 0) continue;
        setsockopt(socket, SOL_SOCKET, each.Kind, &each.Bytes, sizeof each.Bytes);
        int given = 0;
        socklen_t size = sizeof given;
        getsockopt(socket, SOL_SOCKET, each.Kind, &given, &size);
        if (given < each.Bytes)
            common::SimLog::Info("The system keeps only {0} bytes of {1} (net.core.{2}): others can fill that.", given,
                                 each.Bytes, each.Setting);
    }
}

bool UdpEndpoint::OpenPort() {
    in_addr address{};
    if (!FindAddress(m_options.Address, &address)) return false;
    const ENetAddress own{address.s_addr, uint16_t(m_options.Port)};
    const size_t more = m_options.Listens ? MaxKeyless + AlwaysFree : 0;
    ENetHost* host = enet_host_create(&own, m_options.Peers + more, 2, 0, 0);
    if (!host) return false;
    if (m_host) enet_host_destroy(m_host);
    m_host = host;
    std::ranges::fill(m_seen, 0);
    m_host->mtu = LongestDatagram;
    m_host->maximumPacketSize = MaxReliable;
    m_host->maximumWaitingData = MaxWaitingBytes;
    return true;
}

UdpEndpoint::UdpEndpoint(Options options) : m_options(std::move(options)) {
    static const int started = enet_initialize();
    if (started != 0 || !OpenPort())
        throw common::InvalidOperationError("The UDP port " + std::to_string(m_options.Port) + " is taken.");
    if (m_options.Listens) {
        EnlargeBuffers(m_host->socket);
        DropNonsense(m_host->socket);
        m_said.resize(m_host->peerCount);
        m_host->compressor.context = this; // the library's one place for something of ours; nothing is compressed
        m_host->intercept = Intercept;
    }
    ENetAddress bound{};
    if (enet_socket_get_address(m_host->socket, &bound) == 0) m_port = bound.port;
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
        SayGoodbye();
    }
    enet_host_destroy(m_host);
}

void UdpEndpoint::Push(Order order) {
    m_gathered.push_back(std::move(order));
    if (!m_isGathering) Release();
}
void UdpEndpoint::Release() {
    m_isGathering = false;
    if (m_gathered.empty()) return;
    if (!m_options.HasThread) {
        for (Order& order : m_gathered) Apply(order);
        m_gathered.clear();
        return enet_host_flush(m_host);
    }
    {
        std::lock_guard lock(m_mutex);
        const bool isAwake = !m_orders.empty();
        if (isAwake)
            std::ranges::move(m_gathered, std::back_inserter(m_orders));
        else
            m_orders.swap(m_gathered);
        m_gathered.clear();
        if (isAwake) return;
    }
    uint64_t one = 1;
    (void)!write(m_wake, &one, sizeof one);
}

int UdpEndpoint::Connect(std::string address, int port, std::string key) {
    int number = ++m_lastPeer;
    Order order{Order::Kind::Connect, number};
    order.Text = std::move(address);
    order.Port = port;
    auto from = reinterpret_cast<const std::byte*>(key.data());
    order.Data.assign(from, from + key.size());
    Push(std::move(order));
    return number;
}
void UdpEndpoint::Answer(int peer, UdpReason refusal) { Push({Order::Kind::Answer, peer, refusal}); }
void UdpEndpoint::Disconnect(int peer, UdpReason reason) { Push({Order::Kind::Disconnect, peer, reason}); }
void UdpEndpoint::Cut(int peer) { Push({Order::Kind::Cut, peer}); }
void UdpEndpoint::Send(int peer, Bytes message, UdpDelivery delivery) {
    Push({Order::Kind::Send, peer, UdpReason::None, delivery, std::move(message)});
}

void UdpEndpoint::Serve() {
    if (!m_options.HasThread) Turn();
}
bool UdpEndpoint::Poll(UdpEvent& event) {
    if (m_arrived.empty()) {
        std::lock_guard lock(m_mutex);
        m_arrived.swap(m_events);
    }
    if (m_arrived.empty()) return false;
    event = std::move(m_arrived.front());
    m_arrived.pop_front();
    return true;
}
void UdpEndpoint::Expect(uint32_t address) {
    std::lock_guard lock(m_mutex);
    if (m_expected.size() >= MostExpected) m_expected.clear();
    m_expected.insert(address);
}
void UdpEndpoint::ExpectKey(std::string_view key) {
    std::lock_guard lock(m_mutex);
    m_expectedCalls[CallWith(key)] = 0;
}
void UdpEndpoint::ForgetKey(std::string_view key) {
    std::lock_guard lock(m_mutex);
    m_expectedCalls.erase(CallWith(key));
}
// Once in a while: others may have heard it.
bool UdpEndpoint::IsExpectedCall(const uint8_t* data, size_t size) {
    uint32_t call;
    if (size < sizeof(ENetProtocolConnect)) return false;
    std::memcpy(&call, data + size - sizeof call, sizeof call);
    std::lock_guard lock(m_mutex);
    const auto found = m_expectedCalls.find(ntohl(call));
    const uint32_t now = enet_time_get() / CallsAgain + 1;
    if (found == m_expectedCalls.end() || std::exchange(found->second, now) == now) return false;
    constexpr uint16_t WithKey = 2; // these count apart, too
    return ++m_calls[{0, WithKey}] <= MostCalls;
}
bool UdpEndpoint::IsExpected(uint32_t address) const {
    std::lock_guard lock(m_mutex);
    return m_expected.contains(address);
}
UdpTraffic UdpEndpoint::Traffic() const {
    std::lock_guard lock(m_mutex);
    return m_traffic;
}
void UdpEndpoint::Raise(UdpEvent event) {
    std::lock_guard lock(m_mutex);
    m_events.push_back(std::move(event));
}

// From here on all runs on the endpoint's own thread, where it has one.
void UdpEndpoint::Run() {
    while (!m_ends) {
        pollfd both[2] = {{m_host->socket, POLLIN, 0}, {m_wake, POLLIN, 0}};
        poll(both, 2, m_peers.empty() ? 100 : 10); // resends are due between two events, too
        uint64_t count;
        if (both[1].revents) (void)!read(m_wake, &count, sizeof count);
        Turn();
    }
    SayGoodbye();
}

void UdpEndpoint::SayGoodbye() {
    Turn();
    for (auto& [number, peer] : m_peers)
        if (peer.State != Peer::Phase::Closing) Close(peer, UdpReason::Left);
    for (int waited = 0; waited < GoodbyeTime && !m_peers.empty(); waited += 10) {
        pollfd socket{m_host->socket, POLLIN, 0};
        poll(&socket, 1, 10);
        Turn();
    }
}

void UdpEndpoint::SendNow(ENetPeer* enet, const void* data, size_t size, UdpDelivery delivery) {
    bool reliable = delivery == UdpDelivery::ReliableOrdered;
    ENetPacket* packet =
        enet_packet_create(data, size, reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED);
    if (enet_peer_send(enet, reliable ? 0 : 1, packet) == 0) return;
    if (size > MaxReliable) common::SimLog::Error("A message of {0} bytes is too long to be sent.", size);
    enet_packet_destroy(packet);
}

void UdpEndpoint::SendInTurn(Peer& peer, Order& order) {
    if (order.Delivery == UdpDelivery::Unreliable || (peer.Untaken.empty() && !IsBusy(*peer.Enet, peer.UnderWay)))
        return SendNow(peer.Enet, order.Data.data(), order.Data.size(), order.Delivery);
    peer.UntakenBytes += order.Data.size() + BesideEach;
    peer.Untaken.push_back(std::move(order.Data));
}
void UdpEndpoint::HandOver(Peer& peer) {
    while (!peer.Untaken.empty() && !IsBusy(*peer.Enet, peer.UnderWay)) {
        const Bytes& next = peer.Untaken.front();
        SendNow(peer.Enet, next.data(), next.size(), UdpDelivery::ReliableOrdered);
        peer.UntakenBytes -= next.size() + BesideEach;
        peer.Untaken.pop_front();
        if (peer.Untaken.empty() && peer.State == Peer::Phase::Closing) Close(peer, peer.Reason);
    }
}

void UdpEndpoint::Close(Peer& peer, UdpReason reason) {
    if (peer.State != Peer::Phase::Closing) peer.Closed = enet_time_get();
    peer.State = Peer::Phase::Closing;
    peer.Reason = reason;
    peer.Since = enet_time_get();
    if (peer.Untaken.empty()) enet_peer_disconnect_later(peer.Enet, uint32_t(reason));
}
void UdpEndpoint::End(int number, UdpReason reason) {
    auto found = m_peers.find(number);
    if (found == m_peers.end()) return;
    SetNumber(found->second.Enet, 0);
    m_peers.erase(found);
    Raise({.What = UdpEvent::Kind::Disconnected, .Peer = number, .Reason = reason});
}
void UdpEndpoint::Fail(int number, std::string text) {
    Raise({.What = UdpEvent::Kind::Error, .Peer = number, .Text = std::move(text)});
    Raise({.What = UdpEvent::Kind::Disconnected, .Peer = number});
}

void UdpEndpoint::Open(Order& order) {
    in_addr address{};
    if (!FindAddress(order.Text, &address)) return Fail(order.Peer, "HostNotFound");
    ENetAddress to{address.s_addr, uint16_t(order.Port)};
    std::string key(reinterpret_cast<const char*>(order.Data.data()), order.Data.size());
    // Whoever doesn't know yet that the last connection was lost says on. The library tells only four of one place
    // apart: his words would come into a later one.
    const bool isFree = m_peers.empty() && !m_options.Listens && m_options.Port == 0;
    if (isFree) CountTraffic(), OpenPort();
    ENetPeer* enet = enet_host_connect(m_host, &to, 2, CallWith(key));
    if (!enet) return Fail(order.Peer, "TooManyConnections");
    SetTimeout(enet);
    SetNumber(enet, order.Peer);
    m_peers[order.Peer] = {enet, true, Peer::Phase::Opening, std::move(key), enet_time_get()};
}

// Nobody ends a connection that he hasn't answered yet. What was said to the one that had its place before came twice,
// or answers a call of a moment ago: he is called again.
void UdpEndpoint::OnDisconnect(ENetPeer* enet, UdpReason reason) {
    const int number = NumberOf(enet);
    auto found = m_peers.find(number);
    const bool isLate = found != m_peers.end() && found->second.IsOut && !found->second.IsAnswered &&
                        enet_time_get() - found->second.Since < CallsAgain;
    const ENetAddress to = enet->address;
    ENetPeer* again = isLate ? enet_host_connect(m_host, &to, 2, CallWith(found->second.Key)) : nullptr;
    if (!again) return End(number, reason);
    SetNumber(enet, 0);
    SetTimeout(again);
    SetNumber(again, number);
    found->second.Enet = again;
}

void UdpEndpoint::Apply(Order& order) {
    if (order.What == Order::Kind::Connect) return Open(order);
    auto found = m_peers.find(order.Peer);
    if (found == m_peers.end()) return;
    Peer& peer = found->second;
    switch (order.What) {
    case Order::Kind::Answer:
        if (peer.State != Peer::Phase::AwaitsAnswer) return;
        if (order.Reason != UdpReason::None) return Close(peer, order.Reason);
        peer.State = Peer::Phase::Open;
        peer.WasIn = true;
        return SendNow(peer.Enet, "\1", 1, UdpDelivery::ReliableOrdered);
    case Order::Kind::Send:
        if (peer.State == Peer::Phase::Open) SendInTurn(peer, order);
        return;
    case Order::Kind::Disconnect:
        if (peer.State == Peer::Phase::Closing) return;
        if (peer.Enet->state == ENET_PEER_STATE_CONNECTED) return Close(peer, order.Reason);
        [[fallthrough]]; // nobody has answered yet, so nobody would confirm the end
    default: {
        ENetPeer* enet = peer.Enet;
        End(order.Peer, UdpReason::None);
        enet_peer_reset(enet);
    }
    }
}

void UdpEndpoint::OnConnect(ENetPeer* enet) {
    int number = NumberOf(enet);
    SetUp(enet);
    if (number != 0) {
        Peer& peer = m_peers[number];
        peer.IsAnswered = true;
        return SendNow(enet, peer.Key.data(), peer.Key.size(), UdpDelivery::ReliableOrdered);
    }
    if (!m_options.Listens) return enet_peer_reset(enet);
    number = ++m_lastPeer;
    SetNumber(enet, number);
    m_peers[number] = {enet, false, Peer::Phase::Opening, {}, enet_time_get()};
    if (++m_comers % FewFree == 0) MakeRoom(); // the others wait for the next look
}

// Once places are few: of too many who aren't in yet or any more, those go that have waited longest at the address from
// which most come.
void UdpEndpoint::MakeRoom() {
    size_t free = FreePlaces(*m_host);
    if (free >= AlwaysFree) return;
    std::map<uint32_t, std::deque<int>> outside; // by address, the oldest first
    size_t count = 0;
    for (const auto& [number, peer] : m_peers) {
        if (peer.IsOut || (peer.State != Peer::Phase::Opening && peer.State != Peer::Phase::Closing)) continue;
        outside[peer.Enet->address.host].push_back(number);
        ++count;
    }
    for (; count > MaxKeyless && free < AlwaysFree; --count, ++free) {
        auto most = std::ranges::max_element(outside, {}, [](const auto& entry) { return entry.second.size(); });
        const int number = most->second.front();
        most->second.pop_front();
        const Peer peer = m_peers.at(number);
        if (peer.State == Peer::Phase::Closing) End(number, peer.Reason);
        SetNumber(peer.Enet, 0);
        enet_peer_reset(peer.Enet);
        m_peers.erase(number);
    }
}

void UdpEndpoint::OnReceive(int number, Bytes data, UdpDelivery delivery) {
    auto found = m_peers.find(number);
    if (found == m_peers.end()) return;
    Peer& peer = found->second;
    if (peer.State == Peer::Phase::Open) {
        Raise({.What = UdpEvent::Kind::Received, .Peer = number, .Data = std::move(data), .Delivery = delivery});
    } else if (peer.State == Peer::Phase::Opening && !peer.IsOut) {
        peer.State = Peer::Phase::AwaitsAnswer;
        Raise(
            {.What = UdpEvent::Kind::Key, .Peer = number, .Data = std::move(data), .Address = peer.Enet->address.host});
    } else if (peer.State == Peer::Phase::Opening) {
        peer.State = Peer::Phase::Open;
        // Those that are still closing are reported first: who listens holds one connection at a time.
        std::vector<int> closing;
        for (auto& [other, old] : m_peers)
            if (old.IsOut && old.State == Peer::Phase::Closing) closing.push_back(other);
        for (int other : closing) End(other, UdpReason::None);
        Raise({.What = UdpEvent::Kind::Connected, .Peer = number});
    }
}

void UdpEndpoint::Look(int number, Peer& peer) {
    if (!peer.IsOut && peer.State == Peer::Phase::Opening && enet_time_get() - peer.Since > KeyTime)
        Close(peer, UdpReason::TooLate);
    OpenWindow(*peer.Enet);
    LimitResends(*peer.Enet);
    if (peer.Measured == peer.Enet->lastReceiveTime) return; // the time of the last acknowledgement
    peer.Measured = peer.Enet->lastReceiveTime;
    peer.UnderWay = std::min(MostUnderWay, 2 * peer.UnderWay);
    if (peer.State != Peer::Phase::Open) return;
    Raise({.What = UdpEvent::Kind::Latency, .Peer = number, .Milliseconds = int(peer.Enet->roundTripTime)});
}

void UdpEndpoint::Take(const ENetEvent& event) {
    if (event.type == ENET_EVENT_TYPE_CONNECT) {
        OnConnect(event.peer);
    } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
        OnDisconnect(event.peer, UdpReason(event.data));
    } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
        auto* from = reinterpret_cast<std::byte*>(event.packet->data);
        Bytes data(from, from + event.packet->dataLength);
        enet_packet_destroy(event.packet);
        OnReceive(NumberOf(event.peer), std::move(data),
                  event.channelID == 0 ? UdpDelivery::ReliableOrdered : UdpDelivery::Unreliable);
    }
}

// There is no way out: what stands may recover, what is being opened can't.
void UdpEndpoint::FailOpening(const char* text) {
    std::vector<int> opening;
    for (auto& [number, peer] : m_peers)
        if (peer.IsOut && peer.State == Peer::Phase::Opening) opening.push_back(number);
    for (int number : opening) {
        ENetPeer* enet = m_peers[number].Enet;
        SetNumber(enet, 0);
        m_peers.erase(number);
        enet_peer_reset(enet);
        Fail(number, text);
    }
}

// Each acknowledgement puts the end off, and there is always something more to acknowledge.
bool UdpEndpoint::TakesTooLong(const Peer& peer) const {
    return !peer.IsOut && peer.State == Peer::Phase::Closing &&
           int32_t(m_looked - peer.Closed) > (peer.WasIn ? LongestEnd : LongestRefusal);
}

// For his key, or for his answer to a refusal.
bool UdpEndpoint::KeepsWaiting(const Peer& peer) const {
    if (peer.IsOut || peer.WasIn) return false;
    return peer.State == Peer::Phase::Opening ||
           (peer.State == Peer::Phase::Closing &&
            (peer.Reason == UdpReason::TooLate || int32_t(m_looked - peer.Closed) > int32_t(WayBack)));
}
// Each connection costs something at every turn: where many call and show no key, fewer calls are answered. Whoever is
// in makes up for one of them, so that any number of players can come from one address.
void UdpEndpoint::CountCalls() {
    m_calls.clear();
    std::unordered_map<uint32_t, int> silent; // by address
    for (const auto& [number, peer] : m_peers) {
        if (peer.State == Peer::Phase::Open) --silent[peer.Enet->address.host];
        if (KeepsWaiting(peer)) ++silent[peer.Enet->address.host];
    }
    auto isLate = [](const ENetPeer& each) { // he may not be where he says
        return each.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT && Waited(each) > WayBack;
    };
    for (const ENetPeer* each = m_host->peers; each != m_host->peers + m_host->peerCount; ++each)
        if (isLate(*each)) ++silent[each->address.host];
    for (const auto& [address, count] : silent)
        if (count > 0) m_calls[{0, 0}] += m_calls[{address, 0}] = std::min(CallsOfSilent * count, MostOfSilent);
}

void UdpEndpoint::LookAtAll() {
    const uint32_t before = std::exchange(m_looked, enet_time_get());
    const bool hasSlept = before != 0 && m_looked - before > Slept;
    if (m_options.Listens) {
        if (m_looked / CallsTime != before / CallsTime) CountCalls();
        MakeRoom();
        MakeRoomForUnproved(*m_host, [this](uint32_t address) { return IsExpected(address); });
    }
    size_t untaken = 0, waiting = 0;
    for (const auto& [number, peer] : m_peers) untaken += peer.UntakenBytes, waiting += peer.Enet->totalWaitingData;
    const size_t mostUntaken = m_options.MostUntaken / (untaken > MostTogether ? FewerThen : 1);
    const size_t mostWaiting = MaxWaitingBytes / (waiting > MostWaiting ? FewerThen : 1);
    std::vector<int> gone; // closed before they stood: the library has no event for these
    for (auto& [number, peer] : m_peers) {
        Look(number, peer);
        HandOver(peer);
        // Each of them is looked at once in a while: it may take a moment.
        const bool isLookedAt = (uint32_t(number) + m_looked / LookPause) % 32 == 0;
        if (!peer.IsOut && (peer.UntakenBytes > mostUntaken || peer.Enet->totalWaitingData > mostWaiting ||
                            (isLookedAt && (HasTooManyWaiting(*peer.Enet) || HasTooManyAhead(*peer.Enet))))) {
            gone.push_back(number);
            continue;
        }
        const auto state = peer.Enet->state;
        const bool isEnding = state == ENET_PEER_STATE_DISCONNECTING; // all that was sent before has arrived
        if (peer.State == Peer::Phase::Closing && !isEnding) peer.Since = m_looked;
        if (state == ENET_PEER_STATE_DISCONNECTED || (hasSlept && peer.IsOut) ||
            (isEnding && int32_t(m_looked - peer.Since) > ClosedAfter) || TakesTooLong(peer))
            gone.push_back(number);
    }
    for (int number : gone) {
        ENetPeer* enet = m_peers[number].Enet;
        End(number, UdpReason::None);
        enet_peer_reset(enet);
    }
}

void UdpEndpoint::CountTraffic() {
    std::lock_guard lock(m_mutex);
    uint32_t now[4] = {m_host->totalReceivedData, m_host->totalSentData, m_host->totalReceivedPackets,
                       m_host->totalSentPackets};
    int64_t* sums[4] = {&m_traffic.BytesIn, &m_traffic.BytesOut, &m_traffic.PacketsIn, &m_traffic.PacketsOut};
    for (int i = 0; i < 4; ++i) { // the library's are 32 bits wide
        *sums[i] += uint32_t(now[i] - m_seen[i]);
        m_seen[i] = now[i];
    }
}

// For each call the library walks through all places, and keeps one. Whoever calls without end leaves some for his
// neighbours, as these do for everybody else; but others' names can stand on calls, so whoever is known is heard beside
// any number of them. Who wasn't heard calls again by himself.
bool UdpEndpoint::IsHeard(uint32_t address, uint16_t port) {
    constexpr int First = 5; // of an address: some count apart, so that a few addresses can't use up all
    if (++m_calls[{address, port}] > CallsOfPort) return false;
    const int his = ++m_calls[{address, 0}];
    if (his > CallsOfAddress) return false;
    return ++m_calls[{0, uint16_t(his <= First)}] <= MostCalls || IsExpected(address);
}
// Whoever has too much that waits goes soon. Before he is let in he says one thing, his key.
bool UdpEndpoint::MaySay(_ENetPeer& peer) const {
    if (!HasTooManyWaiting(peer, 2)) return true;
    const auto found = m_peers.find(NumberOf(&peer));
    return found != m_peers.end() && found->second.State == Peer::Phase::Open && !HasTooManyWaiting(peer);
}
// Else all others would wait behind whoever says much at once. What is reliable comes again.
bool UdpEndpoint::HasTimeFor(size_t place, double messages) {
    if (m_options.MostMessages == 0) return true;
    using namespace std::chrono;
    constexpr double AtOnce = 0.15; // seconds: games speak evenly
    const double now = duration<double>(steady_clock::now().time_since_epoch()).count();
    const enet_uint32 connection = m_host->peers[place].connectID;
    auto& [whose, until] = m_said[place];
    if (std::exchange(whose, connection) != connection) until = 0; // who had the place before said it
    if (until > now) return false;
    until = std::max(until, now - AtOnce) + messages / m_options.MostMessages;
    return true;
}
int UdpEndpoint::Intercept(ENetHost* host, ENetEvent*) {
    const uint8_t* head = host->receivedData; // it begins with the sender's place here; a caller has none yet
    const size_t size = host->receivedDataLength;
    const double cost = CostOf(head, size);
    if (cost < 0) return 1;
    const size_t place = size_t(head[0] & 0xF) << 8 | head[1];
    auto& endpoint = *static_cast<UdpEndpoint*>(host->compressor.context);
    if (place < host->peerCount) {
        const ENetAddress &his = host->peers[place].address, &from = host->receivedAddress;
        const bool isHe = his.host == from.host && his.port == from.port; // anybody can name another's place
        ENetPeer& peer = host->peers[place];
        const bool isAnswered = !enet_list_empty(&peer.sentReliableCommands); // else he can confirm nothing yet
        if (peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT && !isAnswered) return 1;
        return !isHe || !endpoint.HasTimeFor(place, cost) || !endpoint.MaySay(peer);
    }
    return place == 0xFFF && !endpoint.IsHeard(host->receivedAddress.host, host->receivedAddress.port) &&
           !endpoint.IsExpectedCall(head, size);
}

// The library stops after some hundred datagrams, and at each one that is empty or too long, as if there were no more:
// whoever sends such would silence all others.
void UdpEndpoint::Read() {
    const uint32_t begun = enet_time_get();
    const uint32_t most = std::clamp((begun - std::exchange(m_read, begun)) / 3, ReadTime, LongestRead);
    ENetEvent event;
    for (int events = 0; events < MostEvents;) {
        errno = 0;
        const int served = enet_host_service(m_host, &event, 0);
        if (served > 0) {
            Take(event);
            if (++events % 64 == 0 && enet_time_get() - begun >= most) return;
            continue;
        }
        if (served < 0 && errno != 0 && errno != EAGAIN) FailOpening(std::strerror(errno));
        // It also stops at whatever can't be sent, before it has read anything.
        if ((served == 0 && !IsReadable(*m_host)) || enet_time_get() - begun >= most) return;
    }
}

void UdpEndpoint::Turn() {
    std::vector<Order> orders;
    {
        std::lock_guard lock(m_mutex);
        orders.swap(m_orders);
    }
    for (Order& order : orders) Apply(order);
    Read();
    if (enet_time_get() - m_looked >= LookPause) LookAtAll();
    CountTraffic();
}

UdpSocket::UdpSocket(const std::string& address, int port)
    : m_socket(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_port = htons(uint16_t(port));
    socklen_t size = sizeof own;
    if (!FindAddress(address, &own.sin_addr) || bind(m_socket, reinterpret_cast<sockaddr*>(&own), size) != 0 ||
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&own), &size) != 0) {
        close(m_socket);
        throw common::InvalidOperationError("The UDP port " + std::to_string(port) + " of " + address +
                                            " can't be opened: " + std::strerror(errno));
    }
    m_port = ntohs(own.sin_port);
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

// Since the system took it from the network.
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
    msghdr message{};
    message.msg_name = &from;
    message.msg_namelen = sizeof from;
    message.msg_iov = &data;
    message.msg_iovlen = 1;
    message.msg_control = notes;
    message.msg_controllen = sizeof notes;
    const ssize_t got = recvmsg(m_socket, &message, 0);
    if (got < 0) return false;
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &from.sin_addr, text, sizeof text);
    datagram = {text, ntohs(from.sin_port), Bytes(buffer, buffer + got), MillisecondsSinceArrival(message)};
    return true;
}

} // namespace engine
