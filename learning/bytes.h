#pragma once
#include <cstring>
#include <span>
#include <string>
#include <string_view>

#include "learning/spaces.h"

// The binary format of trainers, policies and demonstrations: numbers of 4 bytes in native byte order.
namespace learning {

class ByteWriter {
  public:
    template <class T>
    void Add(T value) {
        static_assert(sizeof(T) == 4);
        AddList(std::span(&value, 1));
    }
    template <class List>
    void AddList(const List& values) {
        m_bytes.append(reinterpret_cast<const char*>(std::data(values)), std::size(values) * sizeof *std::data(values));
    }
    template <class... Lists>
    requires(sizeof...(Lists) > 1)
    void AddList(const Lists&... lists) {
        (AddList(lists), ...);
    }
    void Text(std::string_view text) { m_bytes += text; }
    void AddNamed(std::string_view text) { // length, then the text
        Add(int32_t(text.size()));
        m_bytes += text;
    }
    void Add(const ActionSpec& spec) {
        Add(spec.Continuous);
        Add(int32_t(spec.Branches.size()));
        AddList(spec.Branches);
    }
    template <class... T>
    requires(sizeof...(T) > 1)
    void Add(const T&... values) {
        (Add(values), ...);
    }
    const char* Data() const { return m_bytes.data(); }
    size_t Size() const { return m_bytes.size(); }
    void Clear() { m_bytes.clear(); }

  private:
    std::string m_bytes;
};

// Throws DataError for missing bytes and for counts out of range.
class ByteReader {
  public:
    ByteReader(std::string bytes, std::string name) : m_bytes(std::move(bytes)), m_name(std::move(name)) {}
    bool IsAtEnd() const { return m_at == m_bytes.size(); }
    template <class T>
    T Take() {
        T value;
        TakeList(std::span(&value, 1));
        return value;
    }
    template <class T>
    void TakeList(std::span<T> to) {
        static_assert(sizeof(T) == 4);
        std::memcpy(to.data(), Bytes(to.size_bytes()).data(), to.size_bytes());
    }
    // Checks a count before allocating memory for it, as a corrupt one could mean gigabytes.
    void ExpectNumbers(size_t count) const {
        if (count > (m_bytes.size() - m_at) / 4) Fail("is cut off");
    }
    int TakeCount(int limit) {
        const int32_t count = Take<int32_t>();
        if (count < 0 || count > limit) Fail("has a wrong count");
        return count;
    }
    std::string TakeNamed() { return std::string(Bytes(size_t(TakeCount(1000)))); }
    ActionSpec TakeSpec() {
        ActionSpec spec{TakeCount(1000), std::vector<int>(size_t(TakeCount(1000)))};
        for (int& size : spec.Branches) size = TakeCount(10000);
        return spec;
    }
    void Expect(std::string_view text) {
        if (m_bytes.compare(m_at, text.size(), text) != 0) Fail("is of another kind");
        m_at += text.size();
    }
    [[noreturn]] void Fail(std::string_view what) const { throw common::DataError(m_name + " " + std::string(what)); }

  private:
    std::string_view Bytes(size_t count) {
        if (count > m_bytes.size() - m_at) Fail("is cut off");
        m_at += count;
        return std::string_view(m_bytes).substr(m_at - count, count);
    }
    std::string m_bytes, m_name;
    size_t m_at = 0;
};

} // namespace learning
