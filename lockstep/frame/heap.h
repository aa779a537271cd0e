#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>

// The frame's heap: an arena in the frame's memory with free lists by size class. Allocations are 32-bit offsets, which
// are valid on every copy of the frame; the free lists are rolled back, too. Allocating takes a lock, as worker slices
// may grow collections. So offsets can differ between peers, and nothing may depend on them.
namespace lockstep {

class FrameHeap {
  public:
    static constexpr int Classes = 112; // size classes from 16 bytes up, four for each doubling, for any 32-bit size
    struct State {
        uint32_t Used; // bytes of the arena in use or in free lists; offset 0 is never allocated
        uint32_t Live; // allocated bytes
        uint32_t Free[Classes];
    };

    void Bind(std::byte* arena, uint32_t capacity, State* state);
    void Reset();

    // Returns 16-byte aligned, uninitialized memory. bad_alloc when the heap is full, without any change.
    uint32_t Allocate(size_t bytes);
    void Free(uint32_t offset, size_t bytes); // bytes: as passed to Allocate
    template <class T = std::byte>
    T* At(uint32_t offset) const {
        return reinterpret_cast<T*>(m_arena + offset);
    }
    uint32_t Used() const { return m_state->Used; }
    uint32_t Live() const { return m_state->Live; }
    uint32_t Capacity() const { return m_capacity; }

  private:
    static int ClassOf(uint32_t bytes);
    static uint32_t SizeOf(int sizeClass);

    std::byte* m_arena = nullptr;
    State* m_state = nullptr;
    uint32_t m_capacity = 0;
    std::atomic_flag m_lock = ATOMIC_FLAG_INIT;
};

} // namespace lockstep
