#pragma once
#include <algorithm>
#include <bit>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/errors.h"

// A hash map with a deterministic order: iteration goes by slot, and a new entry takes the slot freed last, or else the
// next unused one. Without removals that is the order of insertion. Frame dictionaries (lockstep/frame/collections.h)
// have the same order and operations.
namespace common {

template <class K, class V>
class OrderedMap {
    struct Entry {
        int32_t Next; // used: next slot in the bucket, or -1; free: -3 - (next free slot or -1), always below -1
        K Key;
        V Value;
    };
    template <class Map, class T>
    class Iterator;
    template <class T>
    struct KeyTraits {
        using View = const T&;
        using Hash = std::hash<T>;
    };
    // Looks up string keys by std::string_view, without allocating a string.
    template <std::same_as<std::string> T>
    struct KeyTraits<T> {
        using View = std::string_view;
        using Hash = std::hash<std::string_view>;
    };
    using KeyView = typename KeyTraits<K>::View;

  public:
    template <class T>
    struct Pair {
        const K& Key;
        T& Value;
    };

    OrderedMap() = default;
    OrderedMap(std::initializer_list<std::pair<K, V>> entries) {
        for (const auto& [key, value] : entries) Add(key, value);
    }
    OrderedMap(const OrderedMap&) = default;
    OrderedMap(OrderedMap&& other) noexcept { Swap(other); }
    OrderedMap& operator=(OrderedMap other) noexcept {
        Swap(other);
        return *this;
    }
    void Swap(OrderedMap& other) noexcept {
        m_entries.swap(other.m_entries);
        m_buckets.swap(other.m_buckets);
        std::swap(m_firstFree, other.m_firstFree);
        std::swap(m_count, other.m_count);
    }

    int Count() const { return m_count; }
    bool Empty() const { return m_count == 0; }

    // for (auto [key, value] : map). The loop may add and remove entries, but adding invalidates references.
    auto begin() { return Iterator<OrderedMap, V>(*this); }
    auto begin() const { return Iterator<const OrderedMap, const V>(*this); }
    std::nullptr_t end() const { return nullptr; }

    V* TryGet(KeyView key) {
        int slot = Find(key);
        return slot < 0 ? nullptr : &m_entries[size_t(slot)].Value;
    }
    const V* TryGet(KeyView key) const { return const_cast<OrderedMap*>(this)->TryGet(key); }
    V& operator[](KeyView key) { // KeyNotFoundError if the key doesn't exist
        if (V* value = TryGet(key)) return *value;
        throw KeyNotFoundError();
    }
    const V& operator[](KeyView key) const { return const_cast<OrderedMap&>(*this)[key]; }
    bool Contains(KeyView key) const { return Find(key) >= 0; }

    V& Add(K key, V value) { // ArgumentError if the key exists
        if (Contains(key)) throw ArgumentError("An item with the same key has already been added.");
        return Insert(std::move(key), std::move(value));
    }
    V& Set(K key, V value) { // adds or replaces
        if (V* old = TryGet(key)) return *old = std::move(value);
        return Insert(std::move(key), std::move(value));
    }
    V& GetOrAdd(K key) { // a new entry starts with V's default
        if (V* value = TryGet(key)) return *value;
        return Insert(std::move(key), V());
    }

    bool Remove(KeyView key) {
        if (m_buckets.empty()) return false;
        for (int32_t* link = &m_buckets[BucketOf(key)]; *link >= 0; link = &m_entries[size_t(*link)].Next) {
            Entry& entry = m_entries[size_t(*link)];
            if (!(entry.Key == key)) continue;
            int slot = *link;
            *link = entry.Next;
            entry.Next = -3 - m_firstFree;
            m_firstFree = slot;
            --m_count;
            // Destroyed last: `key` may refer to the entry's key, and destructors may use this map.
            [[maybe_unused]] K oldKey = std::exchange(entry.Key, K());
            [[maybe_unused]] V oldValue = std::exchange(entry.Value, V());
            return true;
        }
        return false;
    }

    void Clear() { // keeps the memory
        m_entries.clear();
        std::fill(m_buckets.begin(), m_buckets.end(), -1);
        m_firstFree = -1;
        m_count = 0;
    }
    void Reserve(int count) {
        m_entries.reserve(size_t(count));
        if (size_t(count) > m_buckets.size()) Rehash(std::bit_ceil(size_t(count)));
    }

    // Standard names, for generic code.
    void clear() { Clear(); }
    void reserve(size_t count) { Reserve(int(count)); }

  private:
    size_t BucketOf(KeyView key) const {
        return size_t(typename KeyTraits<K>::Hash()(key) * 0x9E3779B97F4A7C15ull >> 32) & (m_buckets.size() - 1);
    }
    int Find(KeyView key) const {
        if (m_buckets.empty()) return -1;
        int slot = m_buckets[BucketOf(key)];
        while (slot >= 0 && !(m_entries[size_t(slot)].Key == key)) slot = m_entries[size_t(slot)].Next;
        return slot;
    }
    V& Insert(K key, V value) {
        int slot = m_firstFree;
        if (slot >= 0) {
            m_firstFree = -3 - m_entries[size_t(slot)].Next;
            m_entries[size_t(slot)] = {-1, std::move(key), std::move(value)};
        } else {
            slot = int(m_entries.size());
            if (m_entries.size() == m_buckets.size()) Rehash(std::max<size_t>(m_buckets.size() * 2, 4));
            m_entries.push_back({-1, std::move(key), std::move(value)});
        }
        Entry& entry = m_entries[size_t(slot)];
        entry.Next = std::exchange(m_buckets[BucketOf(entry.Key)], slot);
        ++m_count;
        return entry.Value;
    }
    void Rehash(size_t buckets) {
        m_buckets.assign(buckets, -1);
        for (size_t slot = 0; slot < m_entries.size(); ++slot)
            if (m_entries[slot].Next >= -1)
                m_entries[slot].Next = std::exchange(m_buckets[BucketOf(m_entries[slot].Key)], int(slot));
    }

    template <class Map, class T>
    class Iterator {
      public:
        explicit Iterator(Map& map) : m_map(map) { Skip(); }
        Pair<T> operator*() const { return {m_map.m_entries[m_slot].Key, m_map.m_entries[m_slot].Value}; }
        Iterator& operator++() {
            ++m_slot;
            Skip();
            return *this;
        }
        bool operator!=(std::nullptr_t) const { return m_slot < m_map.m_entries.size(); }

      private:
        void Skip() {
            while (m_slot < m_map.m_entries.size() && m_map.m_entries[m_slot].Next < -1) ++m_slot;
        }
        Map& m_map;
        size_t m_slot = 0;
    };

    std::vector<Entry> m_entries;
    std::vector<int32_t> m_buckets; // first slot, or -1; the size is a power of two
    int32_t m_firstFree = -1;
    int32_t m_count = 0;
};

} // namespace common
