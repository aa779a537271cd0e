#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "server/base/clock.h"

namespace server {

// What somebody who waits for a battle is told until there is one.
struct WaitingTicket {
    explicit WaitingTicket(std::string id, int32_t count = 0) : Id(std::move(id)), Count(count) {}
    const std::string Id;
    std::atomic<bool> Waits = true;
    std::atomic<int32_t> Count;                         // of players found so far
    std::atomic<int64_t> Asked = ServerClock::Steady(); // when somebody last wanted to know of it
    int64_t Ask();                                      // microseconds since the last question
};

// Thousands who wait ask twice a second, and nearly always nothing has changed. They are answered from here, without
// the state that the battles need, too.
class TicketCache {
  public:
    void Add(std::string_view token, std::shared_ptr<WaitingTicket> ticket); // its owner's, or another member's
    // Nothing: he has to ask the long way, as now and then all do who ask too often.
    std::optional<int32_t> Count(std::string_view token, std::string_view id);
    void Clear();

  private:
    std::shared_mutex m_lock;
    std::unordered_map<std::string, std::shared_ptr<WaitingTicket>> m_tickets; // by their people's tokens
    size_t m_tidyAt = 1000;                                                    // so many
};

} // namespace server
