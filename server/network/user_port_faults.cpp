#include <algorithm>

#include "server/network/user_port.h"

// Faults and bad connections, which tests switch on.
namespace server {

std::optional<FaultRule> UserPort::FaultOf(int32_t user, const Bytes& message) {
    if (m_services.Faults.Rules.empty()) return {};
    return m_services.Faults.Match(m_name + " " + std::to_string(int(message[0])), user);
}

void UserPort::HandleFaulty(int32_t user, const Bytes& data, const FaultRule& rule) {
    Caller& caller = m_callers.at(user);
    const uint8_t type = uint8_t(data[0]);
    if (rule.Do == "cut") return Cut(user);
    if (rule.Do == "refuse") return Push(user, Refusal(type, rule.Code), UdpDelivery::ReliableOrdered);
    if (rule.Do == "delay") return Later(rule.Ms, caller.Peer, [this, user, data] { Handle(user, data); });
    caller.Faults[type] = rule;
    Handle(user, data);
}

void UserPort::SendFaulty(int32_t user, Bytes message, UdpDelivery delivery, const FaultRule& rule) {
    const auto caller = m_callers.find(user);
    if (caller == m_callers.end() || rule.Do == "silence") return;
    if (rule.Do == "cut") return Cut(user);
    if (rule.Do == "delay")
        return Later(rule.Ms, caller->second.Peer, [this, user, message, delivery] { Push(user, message, delivery); });
    if (rule.Do == "double") Push(user, message, UdpDelivery::ReliableOrdered);
    if (rule.Do == "empty" || rule.Do == "rubbish") message.resize(1);
    if (rule.Do == "rubbish")
        for (int i = 0; i < 40; ++i) message.push_back(std::byte(m_services.RandomInt(0, 255)));
    Push(user, std::move(message), UdpDelivery::ReliableOrdered);
}

int64_t UserPort::DelayOf(int32_t user, UdpDelivery delivery, int64_t& last) {
    auto found = m_links.find(user);
    if (found == m_links.end()) return 0;
    const SimulatedLink& link = found->second;
    bool isReliable = delivery == UdpDelivery::ReliableOrdered;
    if (!isReliable && m_services.RandomInt(1, 100) <= link.Loss) return -1;
    int64_t now = ServerClock::Steady() / 1000;
    int64_t due = now + std::max(1, link.Delay + m_services.RandomInt(0, std::max(0, link.Jitter)));
    if (isReliable) due = last = std::max(due, last + 1);
    return due - now;
}

} // namespace server
