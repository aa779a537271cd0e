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

// What polling clients are told about a ticket until a match is found.
struct WaitingTicket {
    explicit WaitingTicket(std::string id, int32_t count = 0) : Id(std::move(id)), Count(count) {}
    const std::string Id;
    std::atomic<bool> Waits = true;
    std::atomic<int32_t> Count;                            // of players found so far
    std::atomic<int64_t> LastPoll = ServerClock::Steady(); // time of the latest request, in microseconds
    int64_t RecordPoll();                                  // returns the microseconds since the one before
};

// Cache for the ticket requests that thousands of waiting clients send twice a second. HTTP threads answer from here,
// without a task for the main thread.
class TicketCache {
  public:
    void Add(std::string_view token, std::shared_ptr<WaitingTicket> ticket); // token: of any player on it
    // Nothing: a cache miss, which the main thread has to answer. Too frequent requests miss, too.
    std::optional<int32_t> Count(std::string_view token, std::string_view id);
    void Clear();

  private:
    std::shared_mutex m_lock;
    std::unordered_map<std::string, std::shared_ptr<WaitingTicket>> m_tickets; // by hash of each player's access token
    size_t m_tidyAt = 1000; // entries at which the next clean-up runs
};

} // namespace server
