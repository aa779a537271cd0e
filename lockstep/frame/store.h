#pragma once
#include <memory>

#include "lockstep/frame/component.h"

// The memory of one frame: entities, a table per component type, blocks for globals, and the heap. A component is at
// its entity's index in the table; one bit per entity marks whether it is present. There are no pointers in this
// memory, so a frame is copied by copying the parts in use.
namespace lockstep {

class FrameStore {
  public:
    static constexpr uint32_t HeapCapacity = 64u << 20;

    // blockBytes: sizes of the blocks that Block() returns, for data of their owners. They are zeroed at the start.
    FrameStore(int entityCapacity, std::span<const uint32_t> blockBytes);
    ~FrameStore();
    FrameStore(const FrameStore&) = delete;
    FrameStore& operator=(const FrameStore&) = delete;

    int Capacity() const { return m_capacity; }
    int Words() const { return m_words; }
    int HighWords() const { return int(m_head->HighWords); } // words of a presence row that may have set bits

    bool IsAlive(int index) const { return m_alive[index >> 6] >> (index & 63) & 1; }
    bool Exists(EntityHandle e) const {
        return uint32_t(e.Index) < uint32_t(m_capacity) && m_versions[e.Index] == e.Version && IsAlive(e.Index);
    }
    EntityHandle HandleAt(int index) const {
        return IsAlive(index) ? EntityHandle{index, m_versions[index]} : EntityHandle{};
    }
    // For an index that is known to be alive.
    EntityHandle HandleOf(int index) const { return {index, m_versions[index]}; }
    int AliveCount() const;

    EntityHandle Create();        // at the lowest free index
    void Destroy(EntityHandle e); // all its components must have been removed

    uint64_t* Row(int type) const { return m_presence + size_t(type) * size_t(m_words); }
    bool Has(int type, int index) const { return Row(type)[index >> 6] >> (index & 63) & 1; }
    std::byte* Data(int type, int index) const { return m_tables[type].Data + size_t(index) * m_tables[type].Size; }
    template <class T>
    T* DataOf(int index) const {
        return reinterpret_cast<T*>(m_tables[ComponentId<T>].Data) + index;
    }
    int CountOf(int type) const { return m_head->Counts[type]; }
    std::byte* Add(int type, int index); // zeroed; the component must not exist yet
    void Remove(int type, int index);

    std::byte* Block(int index) const { return m_blocks[size_t(index)]; }
    // The used size of the last block; only that much is copied.
    void SetLastBlockUsed(uint32_t bytes) { m_head->LastBlockUsed = bytes; }
    FrameHeap& Heap() { return m_heap; }

    void CopyFrom(const FrameStore& other); // of the same layout
    void Clear();
    size_t BytesInUse() const;
    // Serializes entities and components. The owners of the blocks serialize those.
    void Serialize(StateSerializer& s);

  private:
    struct Head {
        uint32_t HighWords;
        uint32_t LastBlockUsed;
        int32_t Counts[MaxComponentTypes];
        FrameHeap::State Heap;
    };
    struct Table {
        std::byte* Data;
        uint32_t Size;
    };

    int m_capacity, m_words, m_types;
    size_t m_headBytes = 0; // size of the part that is always copied: head, versions, presence, all blocks but the last
    size_t m_mapped = 0;
    std::byte* m_memory = nullptr;
    Head* m_head = nullptr;
    int32_t* m_versions = nullptr;
    uint64_t* m_alive = nullptr;
    uint64_t* m_presence = nullptr;
    Table m_tables[MaxComponentTypes] = {};
    std::vector<std::byte*> m_blocks;
    std::byte* m_arena = nullptr;
    FrameHeap m_heap;
};

} // namespace lockstep
