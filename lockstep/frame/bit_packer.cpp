#include "lockstep/frame/bit_packer.h"

#include <cstring>

#include "common/asserts.h"

namespace lockstep {

void BitPacker::Bits(uint64_t& value, int count) {
    ASSERT(count >= 1 && count <= 64, "a number of bits out of range");
    if (!m_writing && size_t(count) > BitsLeft()) throw common::DataError("read past the end of a message");
    const size_t first = m_bit / 8, end = (m_bit + size_t(count) + 7) / 8;
    const int offset = int(m_bit & 7), inFirst = 8 - offset;
    const uint64_t mask = ~uint64_t(0) >> (64 - count);
    m_bit += size_t(count);
    if (m_writing) {
        m_written.resize(end);
        uint64_t rest = value & mask;
        m_written[first] |= std::byte(rest << offset);
        rest >>= inFirst;
        for (size_t i = first + 1; i < end; ++i, rest >>= 8) m_written[i] = std::byte(rest);
        return;
    }
    uint64_t result = uint64_t(m_read[first]) >> offset;
    int done = inFirst;
    for (size_t i = first + 1; i < end; ++i, done += 8) result |= uint64_t(m_read[i]) << done;
    value = result & mask;
}

void BitPacker::Raw(void* data, size_t bytes) {
    if (bytes == 0) return;
    if (m_bit & 7) {
        auto* each = static_cast<uint8_t*>(data);
        if (!m_writing && bytes > BitsLeft() / 8) throw common::DataError("read past the end of a message");
        for (size_t i = 0; i < bytes; ++i) Serialize(each[i]);
        return;
    }
    size_t at = m_bit / 8;
    if (m_writing) {
        m_written.resize(at + bytes);
        std::memcpy(m_written.data() + at, data, bytes);
    } else {
        if (bytes > BitsLeft() / 8) throw common::DataError("read past the end of a message");
        std::memcpy(data, m_read.data() + at, bytes);
    }
    m_bit += bytes * 8;
}

int32_t BitPacker::Count(size_t count, size_t minBits) {
    int32_t value = int32_t(count);
    Serialize(value);
    if (!m_writing && (value < 0 || size_t(value) * minBits > BitsLeft()))
        throw common::DataError("a list is longer than its message");
    return value;
}

void BitPacker::Serialize(std::string& text) {
    size_t length = size_t(Count(text.size(), 8));
    if (!m_writing) text.assign(length, '\0');
    Raw(text.data(), length);
}

void BitPacker::Serialize(std::vector<std::byte>& bytes) {
    size_t length = size_t(Count(bytes.size(), 8));
    if (!m_writing) bytes.assign(length, {});
    Raw(bytes.data(), length);
}

} // namespace lockstep
