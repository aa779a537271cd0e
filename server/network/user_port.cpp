#include "server/network/user_port.h"

#include <arpa/inet.h>

#include <algorithm>
#include <ranges>

#include "common/errors.h"
#include "common/format.h"

namespace server {

using wire::UdpReason;

static constexpr int64_t MinTurn = 1000, MaxTurn = 15'000; // microseconds for packets per Serve
static constexpr size_t Wrapping = 100;                    // bytes of overhead per message in m_queued

UserPort::UserPort(Services& services, std::string name, int port, size_t maxUnacknowledged, int64_t part,
                   decltype(wire::UdpEndpoint::Options::Intercept) intercept)
    : m_services(services),
      m_name(std::move(name)),
      m_endpoint({.Address = services.Options.Address,
                  .Port = port,
                  .SecretOf = [&services](auto& identity) { return services.Accounts.SecretOf(identity); },
                  .MaxUnacknowledged = maxUnacknowledged,
                  .HasThread = bool(intercept),
                  .Intercept = intercept}),
      m_part(part) {}

int UserPort::PeerOf(int32_t user) const {
    const auto caller = m_callers.find(user);
    return caller == m_callers.end() ? 0 : caller->second.Peer;
}

void UserPort::Serve() {
    m_endpoint.Serve();
    const auto together = Gather();
    const int64_t begun = ServerClock::Steady();
    m_turnTime = std::clamp((begun - std::exchange(m_turn, begun)) / m_part, MinTurn, MaxTurn);
    UdpEvent event;
    while (m_endpoint.Poll(event)) {
        if (event.What == UdpEvent::Kind::Handshake) {
            OnHandshake(event.Peer, event.Text, event.Address);
        } else if (event.What == UdpEvent::Kind::Disconnected) {
            OnDisconnected(event.Peer);
        } else if (event.What == UdpEvent::Kind::Received) {
            if (const int32_t user = UserOf(event.Peer); user != 0) HandleOrQueue(user, std::move(event));
        }
    }
    HandleQueued();
    const int64_t now = ServerClock::Steady();
    auto due = std::stable_partition(m_waiting.begin(), m_waiting.end(), [&](const Waiting& each) {
        return each.Due > now || !m_services.IsCommitted(each.Change);
    });
    const std::vector<Waiting> all(std::make_move_iterator(due), std::make_move_iterator(m_waiting.end()));
    m_waiting.erase(due, m_waiting.end());
    for (const Waiting& each : all)
        if (UserOf(each.Peer) != 0) each.Run();
}

void UserPort::OnEvent(int32_t user, UdpEvent event) {
    const int64_t delay = DelayOf(user, event.Delivery, m_callers[user].LastIn);
    if (delay == 0) OnReceived(user, std::move(event.Data));
    if (delay > 0) Later(delay, event.Peer, [this, user, data = event.Data] { OnReceived(user, data); });
}
// Packets that take a long time to handle must not delay other users or battles. So after half of m_turnTime they are
// queued. Then users take turns with one message each, beginning with the one who has used the least time.
void UserPort::HandleOrQueue(int32_t user, UdpEvent event) {
    if (m_queued.empty() && ServerClock::Steady() - m_turn < m_turnTime / 2) return OnEvent(user, std::move(event));
    constexpr size_t MaxQueuedBytes = 50'000; // bytes per user
    QueuedEvents& late = m_queued[user];
    if (late.Bytes >= MaxQueuedBytes) return;
    late.Bytes += event.Data.size() + Wrapping;
    late.Events.push_back(std::move(event));
}
void UserPort::HandleQueued() {
    // At most MaxCharge microseconds are charged, plus one for every BytesEach bytes: the thread may have been
    // preempted.
    constexpr int64_t MaxCharge = 20, BytesEach = 5;
    constexpr int MinMessages = 50; // per Serve, however long they take
    for (int heard = 0; !m_queued.empty();) {
        std::vector<std::pair<int64_t, int32_t>> turns;
        for (const auto& [user, late] : m_queued) turns.emplace_back(m_turns.UsedBy(user), user);
        std::ranges::sort(turns);
        for (const auto& [turn, user] : turns) {
            if (++heard > MinMessages && ServerClock::Steady() - m_turn >= m_turnTime) return;
            const auto found = m_queued.find(user);
            UdpEvent event = std::move(found->second.Events.front());
            found->second.Events.pop_front();
            found->second.Bytes -= event.Data.size() + Wrapping;
            if (found->second.Events.empty()) m_queued.erase(found);
            if (UserOf(event.Peer) != user) continue;
            const int64_t begun = ServerClock::Steady(), longest = MaxCharge + int64_t(event.Data.size()) / BytesEach;
            OnEvent(user, std::move(event));
            m_turns.Charge(user, std::min(ServerClock::Steady() - begun, longest) + 1);
        }
    }
}

// Schools and mobile networks share an address, but so do guest accounts of one person. An address gets as many places
// as it leaves free, so that two can't lock out all others, but always a hundred: a small server may be for one school.
bool UserPort::MayTakeMore(uint32_t address) const {
    constexpr int Some = 100;
    const int free = m_services.Options.MaxPlayers - int(m_places.size());
    return std::ranges::count(std::views::values(m_places), address) < std::max(Some, free);
}
bool UserPort::HasRoomFor(int32_t user, uint32_t address) {
    std::erase_if(m_places, [this](const auto& place) {
        return !IsConnected(place.first) && !m_services.MayReturn(place.first);
    });
    const bool isFull = int(m_places.size()) >= m_services.Options.MaxPlayers;
    if (m_places.contains(user) || (!isFull && MayTakeMore(address))) return true;
    std::map<uint32_t, int> taken;
    for (uint32_t each : std::views::values(m_places)) ++taken[each];
    const auto& [busiest, count] = *std::ranges::max_element(taken, {}, &std::pair<const uint32_t, int>::second);
    m_log.Warn("The {0} port refuses players: {1} of its {2} places are taken from {3}", m_name, count,
               m_services.Options.MaxPlayers, inet_ntoa({busiest}));
    return false;
}

void UserPort::OnHandshake(int peer, const std::string& identity, uint32_t address) {
    const Token* found = m_services.Accounts.ByIdentity(identity);
    const Token token = found ? *found : Token();
    const int32_t user = token.User;
    if (auto rule = m_services.Faults.Match(m_name + " key", user)) {
        if (rule->Do == "silence") return;
        if (rule->Do == "cut") return m_endpoint.Cut(peer);
        found = nullptr;
    }
    if (!found) return m_endpoint.Answer(peer, UdpReason::WrongKey);
    if (!HasRoomFor(user, address)) return m_endpoint.Answer(peer, UdpReason::Full);
    m_endpoint.Answer(peer, UdpReason::None);
    const auto here = m_callers.find(user);
    // The new connection is from a client that signed in earlier, such as one that was suspended.
    if (here != m_callers.end() && token.Since < here->second.Since) {
        m_endpoint.Send(peer, {std::byte(0), std::byte(1)}, UdpDelivery::ReliableOrdered);
        return m_endpoint.Disconnect(peer);
    }
    if (here != m_callers.end()) { // replaced by a client that signed in later
        Kick(user, 1);
        Drop(user);
    }
    // Players who have moved must not use up the places of the network that they have left.
    const auto [place, isNew] = m_places.try_emplace(user, address);
    if (!isNew && MayTakeMore(address)) place->second = address;
    Caller& caller = m_callers[user];
    caller.Peer = peer;
    caller.SignIn = token.SignIn;
    caller.Since = token.Since;
    m_users[peer] = user;
}

void UserPort::OnDisconnected(int peer) {
    int32_t user = UserOf(peer);
    if (user != 0) RemoveCaller(m_callers.find(user));
}
void UserPort::RemoveCaller(std::map<int32_t, Caller>::iterator caller) {
    int32_t user = caller->first;
    m_users.erase(caller->second.Peer);
    m_callers.erase(caller);
    OnClosed(user);
}

void UserPort::OnReceived(int32_t user, Bytes data) {
    auto found = m_callers.find(user);
    if (found == m_callers.end()) return;
    if (data.empty()) return m_endpoint.Disconnect(found->second.Peer);
    if (const auto rule = FaultOf(user, data)) return HandleFaulty(user, data, *rule);
    Handle(user, data);
}

void UserPort::Handle(int32_t user, const Bytes& data) {
    try {
        wire::PacketReader fields(std::span<const std::byte>(data).subspan(1));
        OnPacket(user, uint8_t(data[0]), fields);
    } catch (const std::exception& error) { // a fault in one packet affects only its sender
        m_log.Warn("A {0} packet of type {1} from user {2} is dropped: {3}", m_name, int(data[0]), user, error.what());
    }
}

Bytes UserPort::Refusal(uint8_t type, int32_t code) const { return {std::byte(type), std::byte(code)}; }

void UserPort::SendMessage(int32_t user, Bytes message, UdpDelivery delivery) {
    if (const auto rule = FaultOf(user, message)) return SendFaulty(user, std::move(message), delivery, *rule);
    Push(user, std::move(message), delivery);
}
void UserPort::SendAfterCommit(int32_t user, Bytes message) {
    m_services.Accounts.Touch(user);
    const int64_t change = m_services.SaveChanges();
    auto caller = m_callers.find(user);
    if (caller == m_callers.end()) return;
    if (m_services.IsCommitted(change)) return SendMessage(user, std::move(message), UdpDelivery::ReliableOrdered);
    auto send = [this, user, message = std::move(message)] {
        SendMessage(user, message, UdpDelivery::ReliableOrdered);
    };
    m_waiting.push_back({0, caller->second.Peer, std::move(send), change});
}
void UserPort::SendAnswer(int32_t user, Bytes message) {
    auto caller = m_callers.find(user);
    if (caller == m_callers.end()) return;
    constexpr UdpDelivery Delivery = UdpDelivery::ReliableOrdered;
    const auto fault = caller->second.Faults.extract(uint8_t(message[0]));
    if (fault) return SendFaulty(user, std::move(message), Delivery, fault.mapped());
    Push(user, std::move(message), Delivery);
}

void UserPort::Push(int32_t user, Bytes message, UdpDelivery delivery) {
    auto found = m_callers.find(user);
    if (found == m_callers.end()) return;
    int peer = found->second.Peer;
    if (message.size() > wire::UdpEndpoint::MaxUnreliable) delivery = UdpDelivery::ReliableOrdered;
    if (!m_services.Options.NoLimits &&
        !m_sent.TryConsume(std::to_string(user), double(message.size()), ServerClock::Steady()))
        return delivery == UdpDelivery::ReliableOrdered ? DropAfter(user, 0)
                                                        : void(); // the client would miss a reliable message
    int64_t delay = DelayOf(user, delivery, found->second.LastOut);
    if (delay == 0) m_endpoint.Send(peer, std::move(message), delivery);
    if (delay > 0) Later(delay, peer, [this, peer, message, delivery] { m_endpoint.Send(peer, message, delivery); });
}

void UserPort::Drop(int32_t user) {
    auto found = m_callers.find(user);
    if (found == m_callers.end()) return;
    m_endpoint.Disconnect(found->second.Peer);
    RemoveCaller(found);
}
void UserPort::EndSignIn(const Token& session) {
    auto found = m_callers.find(session.User);
    if (found != m_callers.end() && found->second.SignIn == session.SignIn) Drop(session.User);
}
void UserPort::DropAfter(int32_t user, int64_t ms) {
    auto found = m_callers.find(user);
    if (found != m_callers.end()) Later(ms, found->second.Peer, [this, user] { Drop(user); });
}
void UserPort::Cut(int32_t user) {
    auto found = m_callers.find(user);
    if (found == m_callers.end()) return;
    m_endpoint.Cut(found->second.Peer);
    RemoveCaller(found);
}
void UserPort::Kick(int32_t user, uint8_t reason) {
    Push(user, {std::byte(0), std::byte(reason)}, UdpDelivery::ReliableOrdered);
}

void UserPort::Later(int64_t ms, int peer, std::function<void()> run) {
    m_waiting.push_back({ServerClock::Steady() + ms * 1000, peer, std::move(run)});
}
int32_t UserPort::UserOf(int peer) const {
    auto found = m_users.find(peer);
    return found == m_users.end() ? 0 : found->second;
}

} // namespace server
