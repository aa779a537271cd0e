#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>

// The frame's heap: one arena inside the frame's memory with free lists by size. What it hands out are 32-bit offsets,
// which mean the same on every frame copied from this one; the free lists roll back with everything else. Worker slices
// let collections grow, so allocating takes a lock, and offsets may differ between runs: nothing may depend on them.
namespace lockstep {

class FrameHeap {
  public:
    static constexpr int Classes = 112; // 16 bytes up to 1 GiB, four sizes to each doubling
    struct State {
        uint32_t Used; // bytes of the arena ever handed out; offset 0 is never one of them
        uint32_t Live; // bytes handed out now
        uint32_t Free[Classes];
    };

    void Bind(std::byte* arena, uint32_t capacity, State* state);
    void Reset();

    uint32_t Allocate(size_t bytes); // not cleared; 16-byte aligned; bad_alloc when it is full, which changes nothing
    void Free(uint32_t offset, size_t bytes); // the size that was asked for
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
