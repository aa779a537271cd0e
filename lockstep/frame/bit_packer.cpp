#include "lockstep/frame/bit_packer.h"

#include <cstring>

namespace lockstep {

void BitPacker::Bits(uint64_t& value, int count) {
    if (m_writing) {
        m_written.resize((m_bit + size_t(count) + 7) / 8);
    } else if (size_t(count) > BitsLeft()) {
        throw common::DataError("read past the end of a message");
    }
    uint64_t result = 0;
    for (int done = 0; done < count;) {
        size_t byte = m_bit / 8;
        int offset = int(m_bit & 7), take = std::min(8 - offset, count - done);
        uint64_t mask = (uint64_t(1) << take) - 1;
        if (m_writing)
            m_written[byte] |= std::byte((value >> done & mask) << offset);
        else
            result |= (uint64_t(m_read[byte]) >> offset & mask) << done;
        done += take;
        m_bit += size_t(take);
    }
    if (!m_writing) value = result;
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
