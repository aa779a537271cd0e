#include "lockstep/frame/heap.h"

#include <bit>
#include <new>
#include <thread>

#include "common/asserts.h"

namespace lockstep {
namespace {

struct Lock {
    explicit Lock(std::atomic_flag& flag) : Flag(flag) {
        while (Flag.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
    }
    ~Lock() { Flag.clear(std::memory_order_release); }
    std::atomic_flag& Flag;
};

} // namespace

void FrameHeap::Bind(std::byte* arena, uint32_t capacity, State* state) {
    m_arena = arena;
    m_capacity = capacity;
    m_state = state;
}

void FrameHeap::Reset() {
    *m_state = {};
    m_state->Used = 16;
}

// Size classes: 16, 32, 48, 64, then four for each doubling: 80, 96, 112, 128, 160, 192, ...
int FrameHeap::ClassOf(uint32_t bytes) {
    if (bytes <= 64) return bytes == 0 ? 0 : int((bytes - 1) / 16);
    uint32_t last = bytes - 1;
    int doubling = std::bit_width(last) - 1;
    return (doubling - 5) * 4 + int(last >> (doubling - 2) & 3);
}

uint32_t FrameHeap::SizeOf(int sizeClass) {
    if (sizeClass < 4) return uint32_t(sizeClass + 1) * 16;
    int doubling = sizeClass / 4 + 5;
    return (uint32_t(4 + sizeClass % 4 + 1)) << (doubling - 2);
}

uint32_t FrameHeap::Allocate(size_t bytes) {
    if (bytes > m_capacity) throw std::bad_alloc();
    int sizeClass = ClassOf(uint32_t(bytes));
    uint32_t size = SizeOf(sizeClass);
    Lock lock(m_lock);
    if (uint32_t free = m_state->Free[sizeClass]) {
        m_state->Live += size;
        m_state->Free[sizeClass] = *At<uint32_t>(free);
        return free;
    }
    uint32_t offset = m_state->Used;
    if (size > m_capacity - offset) throw std::bad_alloc();
    m_state->Used += size;
    m_state->Live += size;
    return offset;
}

void FrameHeap::Free(uint32_t offset, size_t bytes) {
    int sizeClass = ClassOf(uint32_t(bytes));
    Lock lock(m_lock);
    ASSERT(offset && offset < m_state->Used && offset != m_state->Free[sizeClass] && m_state->Live >= SizeOf(sizeClass),
           "heap memory is freed twice");
    m_state->Live -= SizeOf(sizeClass);
    *At<uint32_t>(offset) = m_state->Free[sizeClass];
    m_state->Free[sizeClass] = offset;
}

} // namespace lockstep
