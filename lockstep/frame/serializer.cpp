#include "lockstep/frame/serializer.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace lockstep {

void StateSerializer::HashGathered() {
    if (m_count > 0) m_hash = XXH3_64bits_withSeed(m_gathered.data(), m_count, m_hash);
    m_count = 0;
}

void StateSerializer::HashBytes(const void* data, size_t bytes) {
    HashGathered();
    m_hash = XXH3_64bits_withSeed(data, bytes, m_hash);
}

void DumpLine(std::string& out, std::string_view path, std::string_view value) {
    out.append(path).append(": ").append(value).append("\n");
}

} // namespace lockstep
