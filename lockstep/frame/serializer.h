#pragma once
#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "common/record.h"
#include "lockstep/frame/bit_packer.h"
#include "lockstep/frame/collections.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/quaternion.h"

// Writes, reads or hashes a record field by field. Collections are serialized by their contents and order of slots,
// never by heap offsets, which differ between peers.
namespace lockstep {

class StateSerializer {
  public:
    enum class Mode { Write, Read, Checksum };

    StateSerializer(BitPacker& stream, FrameHeap* heap)
        : m_mode(stream.Writing() ? Mode::Write : Mode::Read), m_stream(&stream), m_heap(heap) {}
    StateSerializer(uint64_t seed, FrameHeap* heap) : m_mode(Mode::Checksum), m_heap(heap), m_hash(seed) {}

    bool Reading() const { return m_mode == Mode::Read; }
    bool Hashing() const { return m_mode == Mode::Checksum; }
    BitPacker& Stream() { return *m_stream; }
    FrameHeap& Heap() { return *m_heap; }
    uint64_t Hash() {
        HashGathered();
        return m_hash;
    }

    void Raw(void* data, size_t bytes) {
        if (m_mode != Mode::Checksum) return m_stream->Raw(data, bytes);
        if (bytes > m_gathered.size() - m_count) return HashBytes(data, bytes);
        std::memcpy(m_gathered.data() + m_count, data, bytes);
        m_count += bytes;
    }
    // The length of a collection. When reading, it is checked against the bytes that are left.
    int32_t Count(int32_t count, size_t minElementBits) {
        if (m_mode == Mode::Checksum) {
            Raw(&count, sizeof count);
            return count;
        }
        return m_stream->Count(size_t(count), minElementBits);
    }

  private:
    void HashGathered();
    void HashBytes(const void* data, size_t bytes);

    Mode m_mode;
    BitPacker* m_stream = nullptr;
    FrameHeap* m_heap;
    uint64_t m_hash = 0;
    // Buffers fields while hashing: one hash of many bytes is much faster than many small ones.
    size_t m_count = 0;
    std::array<std::byte, 4096> m_gathered;
};

// Types with custom serialization, such as tagged unions.
template <class T>
concept SerializesItself = requires(T& v, StateSerializer& s) { v.Serialize(s); };

namespace detail {
template <class T>
struct IsListRef : std::false_type {};
template <class T>
struct IsListRef<FrameListRef<T>> : std::true_type {};
template <class T>
struct IsDictionaryRef : std::false_type {};
template <class K, class V>
struct IsDictionaryRef<FrameDictionaryRef<K, V>> : std::true_type {};
template <class T>
struct IsArray : std::false_type {};
template <class T, size_t N>
struct IsArray<std::array<T, N>> : std::true_type {};
} // namespace detail

template <class T>
constexpr bool IsCollectionRef = detail::IsListRef<T>::value || detail::IsDictionaryRef<T>::value;

// Whether a type contains a collection reference.
template <class T>
constexpr bool HoldsCollections() {
    if constexpr (IsCollectionRef<T>)
        return true;
    else if constexpr (detail::IsArray<T>::value)
        return HoldsCollections<typename T::value_type>();
    else if constexpr (common::IsRecord<T>)
        return T::WithFields([](auto... f) { return (HoldsCollections<typename decltype(f)::Type>() || ...); });
    else
        return false;
}
// Whether a value can be copied as bytes: no padding, collection references or custom serialization.
template <class T>
constexpr bool IsFlat() {
    if constexpr (SerializesItself<T> || IsCollectionRef<T> || !std::has_unique_object_representations_v<T>)
        return false;
    else if constexpr (detail::IsArray<T>::value)
        return IsFlat<typename T::value_type>();
    else if constexpr (common::IsRecord<T>)
        return T::WithFields([](auto... f) { return (IsFlat<typename decltype(f)::Type>() && ...); });
    else
        return true;
}
// The least number of bits of a serialized element, for checking counts.
template <class T>
constexpr size_t MinBits() {
    return IsFlat<T>() ? sizeof(T) * 8 : 8;
}

// Types whose values are used as indices or loop counts have a member IsWithinLimits(). It is checked after reading, so
// that other code can rely on data from peers.
template <class T>
concept HasLimits = requires(const T& v) {
    { v.IsWithinLimits() } -> std::same_as<bool>;
};
// Whether a type has, or contains, a member IsWithinLimits(). Collections don't count: their elements are checked one
// by one.
template <class T>
constexpr bool HoldsLimits() {
    if constexpr (IsCollectionRef<T>)
        return false;
    else if constexpr (detail::IsArray<T>::value)
        return HoldsLimits<typename T::value_type>();
    else if constexpr (HasLimits<T> || !common::IsRecord<T>)
        return HasLimits<T>;
    else
        return T::WithFields([](auto... f) { return (HoldsLimits<typename decltype(f)::Type>() || ...); });
}
template <class T>
void CheckLimits(const T& value) {
    if constexpr (!HoldsLimits<T>()) {
        return;
    } else if constexpr (detail::IsArray<T>::value) {
        for (const auto& element : value) CheckLimits(element);
    } else {
        if constexpr (common::IsRecord<T>)
            common::ForEachField(value, [](std::string_view, const auto& field) { CheckLimits(field); });
        if constexpr (HasLimits<T>)
            if (!value.IsWithinLimits()) throw common::DataError("a value out of range");
    }
}

template <class T>
void Serialize(StateSerializer& s, T& value) {
    if constexpr (IsFlat<T>()) {
        s.Raw(&value, sizeof(T));
        if (s.Reading()) CheckLimits(value);
    } else if constexpr (SerializesItself<T>) {
        value.Serialize(s);
    } else if constexpr (detail::IsListRef<T>::value) {
        using E = typename T::Element;
        // References to freed lists are written as none.
        bool live = !s.Reading() && detail::IsLive<FrameListHeader>(s.Heap(), value.Ptr);
        int32_t count = s.Count(live ? FrameList<E>(&s.Heap(), value.Ptr).Count() + 1 : 0, 0);
        if (s.Reading()) {
            value = {};
            if (count == 0) return;
            if (count < 0 || size_t(count - 1) * MinBits<E>() > s.Stream().BitsLeft())
                throw common::DataError("list too long");
            value.Ptr = FrameList<E>::Allocate(s.Heap(), count - 1);
            FrameList<E> list(&s.Heap(), value.Ptr);
            for (int i = 1; i < count; ++i) {
                E element{};
                Serialize(s, element);
                list.Add(element);
            }
        } else if (count > 1) {
            FrameList<E> list(&s.Heap(), value.Ptr);
            if constexpr (IsFlat<E>())
                s.Raw(list.Data(), size_t(count - 1) * sizeof(E));
            else
                for (E& element : list) Serialize(s, element);
        }
    } else if constexpr (detail::IsDictionaryRef<T>::value) {
        using K = typename T::Key;
        using V = typename T::Value;
        using Dictionary = FrameDictionary<K, V>;
        bool live = !s.Reading() && detail::IsLive<FrameDictionaryHeader>(s.Heap(), value.Ptr);
        FrameDictionaryHeader* head = live ? Dictionary(&s.Heap(), value.Ptr).Header() : nullptr;
        int32_t slots = s.Count(head ? head->Slots + 1 : 0, 0);
        int32_t firstFree = head ? head->FirstFree : -1;
        if (s.Reading()) value = {};
        if (slots == 0) return;
        Serialize(s, firstFree);
        if (s.Reading()) {
            if (slots < 0 || size_t(slots - 1) * 32 > s.Stream().BitsLeft() || firstFree < -1 || firstFree >= slots - 1)
                throw common::DataError("dictionary is damaged");
            value.Ptr = Dictionary::Allocate(s.Heap(), slots - 1);
            head = Dictionary(&s.Heap(), value.Ptr).Header();
            head->Slots = 0;
            head->FirstFree = firstFree;
        }
        Dictionary dictionary(&s.Heap(), value.Ptr);
        for (int slot = 0; slot < slots - 1; ++slot) {
            auto& entry = dictionary.Entries()[slot];
            int32_t next = s.Reading()       ? 0
                           : entry.Next < -1 ? entry.Next
                                             : -1; // buckets are rebuilt after reading, the free list isn't
            Serialize(s, next);
            if (s.Reading()) {
                if (next < -1 && (-3 - next < -1 || -3 - next >= slots - 1))
                    throw common::DataError("dictionary is damaged");
                std::memset(static_cast<void*>(&entry), 0, sizeof entry);
                entry.Next = next < -1 ? next : -1;
                head->Slots = slot + 1;
                head->Count += next >= -1;
            }
            if (next < -1) continue;
            Serialize(s, entry.Key);
            Serialize(s, entry.Value);
        }
        if (s.Reading() && !dictionary.Restore()) throw common::DataError("dictionary is damaged");
    } else if constexpr (detail::IsArray<T>::value) {
        for (auto& element : value) Serialize(s, element);
    } else if constexpr (common::IsRecord<T>) {
        // Adjacent flat fields are copied together. The offsets are compile-time constants, so the compiler removes the
        // branches.
        std::byte* base = reinterpret_cast<std::byte*>(&value);
        size_t begin = 0, end = 0;
        T::WithFields([&](auto... fields) __attribute__((always_inline)) {
            [[maybe_unused]] auto each = [&](auto& field) __attribute__((always_inline)) {
                using F = std::remove_reference_t<decltype(field)>;
                size_t at = size_t(reinterpret_cast<std::byte*>(&field) - base);
                if (IsFlat<F>() && at == end) {
                    end += sizeof(F);
                    return;
                }
                if (end > begin) s.Raw(base + begin, end - begin);
                begin = end = at;
                if constexpr (IsFlat<F>())
                    end += sizeof(F);
                else
                    Serialize(s, field);
            };
            (each(value.*(fields.Member)), ...);
        });
        if (end > begin) s.Raw(base + begin, end - begin);
        if (s.Reading()) CheckLimits(value);
    } else {
        static_assert(IsFlat<T>(), "a record needs its RECORD line, another type a Serialize of its own");
    }
}

// Clears the collection references in a value without freeing the collections.
template <class T>
void ClearCollections(T& value) {
    if constexpr (IsCollectionRef<T>)
        value = {};
    else if constexpr (detail::IsArray<T>::value) {
        if constexpr (HoldsCollections<typename T::value_type>())
            for (auto& element : value) ClearCollections(element);
    } else if constexpr (common::IsRecord<T>) {
        if constexpr (HoldsCollections<T>())
            common::ForEachField(value, [](std::string_view, auto& field) { ClearCollections(field); });
    }
}

// The hash of a record: its fields in order of their names, hash * 31 + field, wrapping. Collections are hashed by
// their heap offset, not their contents.
template <class T>
int32_t HashOf(const T& value);

// Appends the line "path: value".
void DumpLine(std::string& out, std::string_view path, std::string_view value);
// Appends a line "Path.Field: value" for every field, including those of collections, to compare the states of two
// peers.
template <class T>
void Dump(std::string& out, const std::string& path, const T& value, FrameHeap* heap);

} // namespace lockstep

#include "lockstep/frame/serializer_text.h"
