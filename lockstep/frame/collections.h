#pragma once
#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <type_traits>

#include "common/errors.h"
#include "lockstep/frame/heap.h"

// Lists and dictionaries on the frame's heap. A component stores a 32-bit reference, which FrameCore::Resolve turns
// into a FrameList or FrameDictionary. That object stays valid while the collection grows; references and pointers to
// elements don't.
namespace lockstep {

template <class T>
struct FrameListRef {
    using Element = T;
    uint32_t Ptr = 0; // heap offset; 0: no list
    constexpr bool operator==(const FrameListRef&) const = default;
    constexpr explicit operator bool() const { return Ptr != 0; }
};
template <class K, class V>
struct FrameDictionaryRef {
    using Key = K;
    using Value = V;
    uint32_t Ptr = 0; // heap offset; 0: no dictionary
    constexpr bool operator==(const FrameDictionaryRef&) const = default;
    constexpr explicit operator bool() const { return Ptr != 0; }
};

struct FrameListHeader {
    int32_t Count;
    int32_t Capacity;
    uint32_t Items; // heap offset of the elements
    uint32_t Tag;   // LiveTag until the list is freed
    static constexpr uint32_t LiveTag = 0x4C495354;
};

namespace detail {
// The header that a reference points to; null for none. Throws for a freed collection.
template <class Header>
Header* HeaderAt(FrameHeap* heap, uint32_t ptr) {
    if (!ptr) return nullptr;
    auto* head = heap->At<Header>(ptr);
    if (head->Tag != Header::LiveTag) throw common::InvalidOperationError("a collection is used after it was freed");
    return head;
}
template <class Header>
bool IsLive(FrameHeap& heap, uint32_t ptr) {
    return ptr && heap.At<Header>(ptr)->Tag == Header::LiveTag;
}
[[noreturn]] inline void FailMissing() { throw common::InvalidOperationError("no collection"); }
} // namespace detail

template <class T>
class FrameList {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    FrameList() = default; // no collection: reads as empty, adding throws
    FrameList(FrameHeap* heap, uint32_t ptr) : m_heap(heap), m_head(detail::HeaderAt<FrameListHeader>(heap, ptr)) {}

    static uint32_t Allocate(FrameHeap& heap, int capacity) {
        capacity = std::max(capacity, 1);
        uint32_t items = heap.Allocate(size_t(capacity) * sizeof(T));
        uint32_t ptr = heap.Allocate(sizeof(FrameListHeader));
        *heap.At<FrameListHeader>(ptr) = {0, capacity, items, FrameListHeader::LiveTag};
        return ptr;
    }
    static void Free(FrameHeap& heap, uint32_t ptr) {
        auto* head = heap.At<FrameListHeader>(ptr);
        heap.Free(head->Items, size_t(head->Capacity) * sizeof(T));
        head->Tag = 0;
        heap.Free(ptr, sizeof(FrameListHeader));
    }

    explicit operator bool() const { return m_head != nullptr; }
    int Count() const { return m_head ? m_head->Count : 0; }
    bool Empty() const { return Count() == 0; }
    int Capacity() const { return m_head ? m_head->Capacity : 0; }
    T* Data() const { return m_head ? m_heap->At<T>(m_head->Items) : nullptr; }
    T* begin() const { return Data(); }
    T* end() const { return Data() + Count(); }
    T& operator[](int index) const {
        if (uint32_t(index) >= uint32_t(Count())) throw common::IndexOutOfRangeError();
        return Data()[index];
    }
    void Add(const T& value) {
        if (!m_head) detail::FailMissing();
        T copy = value; // value may be an element of this list, which Grow would move
        if (m_head->Count == m_head->Capacity) Grow(m_head->Capacity * 2);
        Data()[m_head->Count++] = copy;
    }
    void Insert(int index, const T& value) {
        if (uint32_t(index) > uint32_t(Count())) throw common::IndexOutOfRangeError();
        Add(value);
        T copy = Data()[Count() - 1];
        std::memmove(Data() + index + 1, Data() + index, size_t(Count() - 1 - index) * sizeof(T));
        Data()[index] = copy;
    }
    void RemoveAt(int index) { // keeps the order
        if (uint32_t(index) >= uint32_t(Count())) throw common::IndexOutOfRangeError();
        std::memmove(Data() + index, Data() + index + 1, size_t(Count() - index - 1) * sizeof(T));
        --m_head->Count;
    }
    bool Remove(const T& value) {
        int index = IndexOf(value);
        if (index >= 0) RemoveAt(index);
        return index >= 0;
    }
    int IndexOf(const T& value) const {
        for (int i = 0; i < Count(); ++i)
            if (Data()[i] == value) return i;
        return -1;
    }
    bool Contains(const T& value) const { return IndexOf(value) >= 0; }
    void Clear() const {
        if (m_head) m_head->Count = 0;
    }
    void Reserve(int capacity) {
        if (!m_head) detail::FailMissing();
        if (capacity > m_head->Capacity) Grow(capacity);
    }

  private:
    void Grow(int capacity) {
        uint32_t items = m_heap->Allocate(size_t(capacity) * sizeof(T));
        std::memcpy(m_heap->At(items), m_heap->At(m_head->Items), size_t(m_head->Count) * sizeof(T));
        m_heap->Free(m_head->Items, size_t(m_head->Capacity) * sizeof(T));
        m_head->Items = items;
        m_head->Capacity = capacity;
    }

    FrameHeap* m_heap = nullptr;
    FrameListHeader* m_head = nullptr;
};

struct FrameDictionaryHeader {
    int32_t Count;     // entries in use
    int32_t Slots;     // used slots and free ones; the latter form a list
    int32_t Capacity;  // of entries and buckets; a power of two
    int32_t FirstFree; // first free slot; -1: none
    uint32_t Entries;  // heap offset of the entries, which are followed by an int32 per bucket: its first slot + 1
    uint32_t Tag;      // LiveTag until the dictionary is freed
    static constexpr uint32_t LiveTag = 0x44494354;
};

// Entries keep their slot. A new entry takes the slot freed last, or else the next unused one. Iteration goes by slot,
// and the loop may add and remove entries.
template <class K, class V>
class FrameDictionary {
    static_assert(std::is_trivially_copyable_v<K> && std::is_trivially_copyable_v<V>);

  public:
    struct Entry {
        int32_t Next; // used: next slot in the bucket, or -1; free: -3 - (next free slot or -1), always below -1
        K Key;
        V Value;
    };
    struct Pair {
        const K& Key;
        V& Value;
    };
    class Iterator {
      public:
        Iterator(const FrameDictionary* owner, int slot) : m_owner(owner), m_slot(slot) { Skip(); }
        Pair operator*() const {
            Entry& e = m_owner->Entries()[m_slot];
            return {e.Key, e.Value};
        }
        Iterator& operator++() {
            ++m_slot;
            Skip();
            return *this;
        }
        // Reads the number of slots at each step, as the loop may add entries.
        bool operator!=(std::nullptr_t) const { return m_owner->m_head && m_slot < m_owner->m_head->Slots; }

      private:
        void Skip() {
            if (!m_owner->m_head) return;
            while (m_slot < m_owner->m_head->Slots && m_owner->Entries()[m_slot].Next < -1) ++m_slot;
        }
        const FrameDictionary* m_owner;
        int m_slot;
    };

    FrameDictionary() = default; // no collection: reads find nothing
    FrameDictionary(FrameHeap* heap, uint32_t ptr)
        : m_heap(heap), m_head(detail::HeaderAt<FrameDictionaryHeader>(heap, ptr)) {}

    static uint32_t Allocate(FrameHeap& heap, int capacity) {
        capacity = PowerOf2(capacity);
        uint32_t entries = heap.Allocate(BytesFor(capacity));
        uint32_t ptr = heap.Allocate(sizeof(FrameDictionaryHeader));
        *heap.At<FrameDictionaryHeader>(ptr) = {0, 0, capacity, -1, entries, FrameDictionaryHeader::LiveTag};
        FrameDictionary(&heap, ptr).Rehash();
        return ptr;
    }
    static void Free(FrameHeap& heap, uint32_t ptr) {
        auto* head = heap.At<FrameDictionaryHeader>(ptr);
        heap.Free(head->Entries, BytesFor(head->Capacity));
        head->Tag = 0;
        heap.Free(ptr, sizeof(FrameDictionaryHeader));
    }

    explicit operator bool() const { return m_head != nullptr; }
    int Count() const { return m_head ? m_head->Count : 0; }
    bool Empty() const { return Count() == 0; }
    Iterator begin() const { return Iterator(this, 0); }
    std::nullptr_t end() const { return nullptr; }

    V* TryGet(const K& key) const {
        int slot = Find(key);
        return slot < 0 ? nullptr : &Entries()[slot].Value;
    }
    V& operator[](const K& key) const {
        V* value = TryGet(key);
        if (!value) throw common::KeyNotFoundError();
        return *value;
    }
    bool Contains(const K& key) const { return Find(key) >= 0; }
    V& Add(const K& key, const V& value) { // ArgumentError when the key is there
        if (Find(key) >= 0) throw common::ArgumentError("An item with the same key has already been added.");
        return Insert(key, value);
    }
    V& Set(const K& key, const V& value) { // adds or replaces
        if (V* old = TryGet(key)) {
            V copy = value;
            return *old = copy;
        }
        return Insert(key, value);
    }
    bool Remove(const K& key) {
        if (!m_head) return false;
        int32_t* link = &Buckets()[BucketOf(key)];
        int previous = -1;
        for (int slot = *link - 1; slot >= 0; previous = slot, slot = Entries()[slot].Next) {
            Entry& e = Entries()[slot];
            if (!(e.Key == key)) continue;
            if (previous < 0)
                *link = e.Next + 1;
            else
                Entries()[previous].Next = e.Next;
            e.Next = -3 - m_head->FirstFree;
            m_head->FirstFree = slot;
            --m_head->Count;
            return true;
        }
        return false;
    }
    void Clear() const { // keeps the memory
        if (!m_head) return;
        m_head->Count = m_head->Slots = 0;
        m_head->FirstFree = -1;
        std::memset(Buckets(), 0, size_t(m_head->Capacity) * 4);
    }

    // For the serializer, which keeps the order of the slots.
    FrameDictionaryHeader* Header() const { return m_head; }
    Entry* Entries() const { return m_heap->At<Entry>(m_head->Entries); }

    void Reserve(int capacity) {
        if (!m_head) detail::FailMissing();
        if (capacity > m_head->Capacity) Grow(PowerOf2(capacity));
    }

    // For the serializer, after reading the slots: rebuilds the buckets. False if the free slots don't form one list.
    bool Restore() {
        int free = 0, slot = m_head->FirstFree;
        for (; slot >= 0 && Entries()[slot].Next < -1 && free <= m_head->Slots; ++free)
            slot = -3 - Entries()[slot].Next;
        if (slot != -1 || free != m_head->Slots - m_head->Count) return false;
        Rehash();
        return true;
    }
    void Rehash() {
        std::memset(Buckets(), 0, size_t(m_head->Capacity) * 4);
        for (int slot = 0; slot < m_head->Slots; ++slot) {
            Entry& e = Entries()[slot];
            if (e.Next < -1) continue;
            int32_t& bucket = Buckets()[BucketOf(e.Key)];
            e.Next = bucket - 1;
            bucket = slot + 1;
        }
    }

  private:
    static int PowerOf2(int capacity) {
        if (capacity > 1 << 28) throw std::bad_alloc();
        return int(std::bit_ceil(uint32_t(std::max(capacity, 4))));
    }
    static size_t BytesFor(int capacity) { return size_t(capacity) * (sizeof(Entry) + 4); }
    int32_t* Buckets() const { return reinterpret_cast<int32_t*>(Entries() + m_head->Capacity); }
    uint32_t BucketOf(const K& key) const {
        uint64_t bits = 0;
        static_assert(sizeof(K) <= 8 && std::has_unique_object_representations_v<K>);
        std::memcpy(&bits, &key, sizeof(K));
        return uint32_t(bits * 0x9E3779B97F4A7C15ull >> 32) & uint32_t(m_head->Capacity - 1);
    }
    int Find(const K& key) const {
        if (!m_head) return -1;
        for (int slot = Buckets()[BucketOf(key)] - 1; slot >= 0; slot = Entries()[slot].Next)
            if (Entries()[slot].Key == key) return slot;
        return -1;
    }
    V& Insert(const K& key, const V& value) {
        if (!m_head) detail::FailMissing();
        K k = key;
        V v = value; // key and value may be in this dictionary, which Grow would move
        int slot = m_head->FirstFree;
        if (slot >= 0) {
            m_head->FirstFree = -3 - Entries()[slot].Next;
        } else {
            if (m_head->Slots == m_head->Capacity) Grow(m_head->Capacity * 2);
            slot = m_head->Slots++;
        }
        int32_t& bucket = Buckets()[BucketOf(k)];
        Entry& e = Entries()[slot];
        std::memset(static_cast<void*>(&e), 0, sizeof(Entry)); // clears the padding, which checksums include
        e.Next = bucket - 1;
        e.Key = k;
        e.Value = v;
        bucket = slot + 1;
        ++m_head->Count;
        return e.Value;
    }
    void Grow(int capacity) {
        uint32_t entries = m_heap->Allocate(BytesFor(capacity));
        std::memcpy(m_heap->At(entries), m_heap->At(m_head->Entries), size_t(m_head->Slots) * sizeof(Entry));
        m_heap->Free(m_head->Entries, BytesFor(m_head->Capacity));
        m_head->Entries = entries;
        m_head->Capacity = capacity;
        Rehash();
    }

    FrameHeap* m_heap = nullptr;
    FrameDictionaryHeader* m_head = nullptr;
};

} // namespace lockstep
