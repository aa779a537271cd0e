#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "common/errors.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// Writes or reads values bit by bit, lowest bit first, so byte-aligned values are plain little-endian. One call serves
// both directions: Serialize(x) writes x or reads into it. Reading past the end throws DataError, and the number, text
// or list of bytes that was being read stays unchanged.
namespace lockstep {

class BitPacker {
  public:
    BitPacker() = default; // writes to an internal buffer
    explicit BitPacker(std::span<const std::byte> data) : m_read(data), m_writing(false) {}

    bool Writing() const { return m_writing; }
    size_t BitsUsed() const { return m_bit; }
    size_t BitsLeft() const { return m_writing ? 0 : m_read.size() * 8 - m_bit; }
    std::span<const std::byte> Bytes() const { return m_written; }
    std::vector<std::byte> Take() { return std::move(m_written); }
    void Clear() {
        m_written.clear();
        m_bit = 0;
    }

    void Bits(uint64_t& value, int count); // count: 1 to 64 bits
    void Raw(void* data, size_t bytes);    // copies memory, little-endian

    void Serialize(bool& value) {
        uint64_t v = value;
        Bits(v, 1);
        value = v != 0;
    }
    template <class T>
    requires(std::integral<T> || std::is_enum_v<T>)
    void Serialize(T& value) {
        uint64_t v = uint64_t(value);
        if constexpr (sizeof(T) < 8) v &= (uint64_t(1) << (sizeof(T) * 8)) - 1;
        Bits(v, sizeof(T) * 8);
        value = T(v);
    }
    void Serialize(FixedNum& value) { Serialize(value.Raw); }
    void Serialize(FixedVector2& v) { Serialize(v.X, v.Y); }
    void Serialize(FixedVector3& v) { Serialize(v.X, v.Y, v.Z); }
    void Serialize(AssetId& id) { Serialize(id.Value); }
    void Serialize(AssetLink& link) { Serialize(link.Id); }
    void Serialize(std::string& text);             // 32-bit length in bytes, then UTF-8
    void Serialize(std::vector<std::byte>& bytes); // 32-bit length, then the bytes
    template <class... T>
    requires(sizeof...(T) > 1)
    void Serialize(T&... values) {
        (Serialize(values), ...);
    }
    // Length prefix of a list. When reading, it is checked against the data that are left, as each element takes at
    // least minBits: a short message can't cause a large allocation.
    int32_t Count(size_t count, size_t minBits);

  private:
    std::vector<std::byte> m_written;
    std::span<const std::byte> m_read;
    size_t m_bit = 0;
    bool m_writing = true;
};

} // namespace lockstep
