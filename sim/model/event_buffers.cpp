#include "sim/model/event_buffers.h"

#include "sim/model/frame.h"

namespace sim {

void* EventBuffers::Thread::Take(size_t bytes) {
    bytes = (bytes + 15) & ~size_t(15);
    if (Used + bytes > ChunkBytes) {
        ++Chunk;
        Used = 0;
    }
    if (Chunk == Chunks.size()) Chunks.emplace_back(new std::byte[ChunkBytes]);
    void* memory = Chunks[Chunk].get() + Used;
    Used += bytes;
    return memory;
}

void EventBuffers::Clear() {
    for (Thread& thread : m_threads) {
        thread.Records.clear();
        thread.Chunk = thread.Used = 0;
    }
    m_last = -1;
}

void EventBuffers::RaiseAll(Frame& frame) {
    if (m_last < 0) return;
    m_ordered.resize(size_t(m_last) + 1);
    for (const Thread& thread : m_threads)
        for (auto [number, record] : thread.Records) m_ordered[size_t(number)] = record;
    Clear(); // the records stay valid until the next push
    for (const Record* record : m_ordered) {
        if (record->NeedsEntity && !frame.Exists(record->Entity)) continue;
        try {
            record->Raise(frame, *record);
        } catch (const std::exception& error) {
            SimLog::Error("Event of {0} dropped at tick {1}: {2}", record->Entity, frame.Number(), error.what());
        }
    }
}

} // namespace sim
