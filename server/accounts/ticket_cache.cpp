#include "server/accounts/ticket_cache.h"

#include <algorithm>
#include <utility>

#include "server/base/tokens.h"

namespace server {

static constexpr int64_t MinInterval = 100'000; // microseconds between two requests

int64_t WaitingTicket::RecordPoll() {
    const int64_t now = ServerClock::Steady();
    return now - LastPoll.exchange(now);
}

void TicketCache::Add(std::string_view token, std::shared_ptr<WaitingTicket> ticket) {
    std::string hash = HashOf(token);
    std::unique_lock lock(m_lock);
    m_tickets.insert_or_assign(std::move(hash), std::move(ticket));
    if (m_tickets.size() < m_tidyAt) return;
    std::erase_if(m_tickets, [](const auto& entry) { return !entry.second->Waits; });
    m_tidyAt = std::max<size_t>(1000, m_tickets.size() * 2);
}

std::optional<int32_t> TicketCache::Count(std::string_view token, std::string_view id) {
    const std::string hash = HashOf(token);
    std::shared_lock lock(m_lock);
    auto found = m_tickets.find(hash);
    if (found == m_tickets.end() || found->second->Id != id || !found->second->Waits) return {};
    if (found->second->RecordPoll() < MinInterval) return {};
    return found->second->Count;
}

void TicketCache::Clear() {
    std::unique_lock lock(m_lock);
    m_tickets.clear();
}

} // namespace server
