#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "sim/model/core.h"

// Queue of events that the simulation has pushed but not raised yet. See entity_command_buffer_system.h.
namespace sim {

class EventBuffers {
  public:
    struct Record {
        void (*Raise)(Frame&, const Record&);
        EntityHandle Entity;
        bool NeedsEntity; // the event is dropped if Entity no longer exists when it is raised
    };

    explicit EventBuffers(int threads) : m_threads(size_t(threads)) {}

    // Stores a record, of a class derived from Record, with the next sequence number. Each thread has its own memory,
    // so this takes no lock, and allocates nothing once the buffers have grown.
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
        std::vector<std::pair<int32_t, const Record*>> Records; // with their sequence numbers

        void* Take(size_t bytes);
    };
    std::vector<Thread> m_threads;
    std::atomic<int32_t> m_last{-1}; // sequence number of the newest record; -1: the queue is empty
    std::vector<const Record*> m_ordered;
};

} // namespace sim
