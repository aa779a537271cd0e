#include "lockstep/frame/serializer.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace lockstep {

void StateSerializer::HashBytes(const void* data, size_t bytes) {
    if (bytes <= 8) {
        uint64_t word = 0;
        std::memcpy(&word, data, bytes);
        m_hash = (std::rotl(m_hash, 23) ^ word) * 0x9E3779B97F4A7C15ull;
        m_hash ^= m_hash >> 29;
    } else {
        m_hash = XXH3_64bits_withSeed(data, bytes, m_hash);
    }
}

void DumpLine(std::string& out, std::string_view path, std::string_view value) {
    out.append(path).append(": ").append(value).append("\n");
}

} // namespace lockstep
