#pragma once
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "common/errors.h"
#include "common/record.h"

// Serialization of packets between client and server: a type byte, then the fields of one record in the order of its
// PACKET line, without padding. Numbers are little-endian. Texts start with their length + 1 (0: empty) and arrays of
// bytes or numbers with their count, both in two bytes; lists of records with a count in four.
namespace wire {

using Bytes = std::vector<std::byte>;

constexpr size_t MaxPacketCount = 65535; // of bytes in a text or array

class PacketWriter {
  public:
    template <class T>
    requires(std::integral<T> || std::is_enum_v<T>)
    void Put(T value) {
        Raw(&value, sizeof value);
    }
    void Put(const std::string& text) {
        if (text.size() >= MaxPacketCount) throw common::ArgumentError("A text is too long for a packet.");
        Put(uint16_t(text.empty() ? 0 : text.size() + 1));
        Raw(text.data(), text.size());
    }
    template <class T>
    void Put(const std::vector<T>& items) {
        if constexpr (common::IsRecord<T>) {
            Put(int32_t(items.size()));
            for (const T& item : items) Put(item);
        } else {
            if (items.size() * sizeof(T) > MaxPacketCount)
                throw common::ArgumentError("A list is too long for a packet.");
            Put(uint16_t(items.size()));
            Raw(items.data(), items.size() * sizeof(T));
        }
    }
    template <common::IsRecord R>
    void Put(const R& record) {
        common::ForEachField(record, [&](std::string_view, const auto& field) { Put(field); });
    }
    void Reset() { m_out.clear(); } // keeps the memory
    const Bytes& Data() const { return m_out; }

  private:
    void Raw(const void* data, size_t size) {
        size_t end = m_out.size();
        m_out.resize(end + size);
        if (size > 0) std::memcpy(m_out.data() + end, data, size);
    }
    Bytes m_out;
};

// Throws DataError if the packet is shorter than its fields or counts say. Bytes after the last field are ignored.
class PacketReader {
  public:
    explicit PacketReader(std::span<const std::byte> in) : m_in(in) {}

    template <class T>
    requires(std::integral<T> || std::is_enum_v<T>)
    void Get(T& value) {
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
    }
    void Get(bool& value) { value = Take(1)[0] == std::byte(1); }
    void Get(std::string& text) {
        uint16_t size = 0;
        Get(size);
        auto from = Take(size ? size - 1u : 0u);
        text.assign(reinterpret_cast<const char*>(from.data()), from.size());
    }
    template <class T>
    void Get(std::vector<T>& items) {
        if constexpr (common::IsRecord<T>) {
            int32_t count = 0;
            Get(count);
            if (count > int64_t(m_in.size())) throw common::DataError("A packet's list is longer than the packet.");
            items.clear();
            for (int32_t i = 0; i < count; ++i) Get(items.emplace_back());
        } else {
            uint16_t count = 0;
            Get(count);
            auto from = Take(count * sizeof(T));
            items.resize(count);
            if (count) std::memcpy(items.data(), from.data(), from.size());
        }
    }
    template <common::IsRecord R>
    void Get(R& record) {
        common::ForEachField(record, [&](std::string_view, auto& field) { Get(field); });
    }
    std::span<const std::byte> Rest() const { return m_in; }

  private:
    std::span<const std::byte> Take(size_t size) {
        if (size > m_in.size()) throw common::DataError("A packet is shorter than its fields.");
        auto taken = m_in.first(size);
        m_in = m_in.subspan(size);
        return taken;
    }
    std::span<const std::byte> m_in;
};

#define PACKET(Type, ...)                                             \
    RECORD(Type, 0, __VA_ARGS__)                                      \
    void Serialize(PacketWriter& writer) const { writer.Put(*this); } \
    void Deserialize(PacketReader& reader) { reader.Get(*this); }

} // namespace wire
