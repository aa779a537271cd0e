#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "sim/model/core.h"

// The events that a session's simulation has pushed and not raised yet. See entity_command_buffer_system.h.
namespace sim {

class EventBuffers {
  public:
    struct Record {
        void (*Raise)(Frame&, const Record&);
        EntityHandle Entity;
        bool NeedsEntity; // dropped when the entity is gone by then
    };

    explicit EventBuffers(int threads) : m_threads(size_t(threads)) {}

    // Keeps a record, a class derived from Record, under the next number. Each thread writes into its own memory, so
    // this takes no lock and, once warm, allocates nothing.
    template <class T>
    void Push(int thread, const T& record) {
        static_assert(std::is_trivially_destructible_v<T> && sizeof(T) <= ChunkBytes);
        Thread& t = m_threads.at(size_t(thread));
        Record* kept = new (t.Take(sizeof(T))) T(record);
        t.Records.emplace_back(m_last.fetch_add(1, std::memory_order_relaxed) + 1, kept);
    }
    void RaiseAll(Frame& frame); // in the order of the pushes
    void Clear();

  private:
    static constexpr size_t ChunkBytes = 64 << 10;
    struct alignas(64) Thread {
        std::vector<std::unique_ptr<std::byte[]>> Chunks;
        size_t Chunk = 0, Used = 0;
        std::vector<std::pair<int32_t, const Record*>> Records; // with their numbers

        void* Take(size_t bytes);
    };
    std::vector<Thread> m_threads;
    std::atomic<int32_t> m_last{-1}; // number of the newest record; -1: none waits
    std::vector<const Record*> m_ordered;
};

} // namespace sim
