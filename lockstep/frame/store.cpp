#include "lockstep/frame/store.h"

#include <sys/mman.h>

#include <bit>
#include <cstring>
#include <new>

namespace lockstep {
namespace {

constexpr size_t Aligned(size_t bytes, size_t to = 64) { return (bytes + to - 1) / to * to; }

// Calls f(first, count) for each run of consecutive set bits.
template <class F>
void ForEachRun(const uint64_t* row, int words, F&& f) {
    int start = -1;
    for (int w = 0; w < words; ++w) {
        uint64_t bits = row[w];
        if (start >= 0 && bits == ~uint64_t(0)) continue;
        int position = 0;
        while (position < 64) {
            if (start < 0) {
                uint64_t rest = bits >> position;
                if (!rest) break;
                position += std::countr_zero(rest);
                start = w * 64 + position;
            }
            int run = std::countr_one(bits >> position);
            position += run;
            if (position >= 64) break; // the run may continue in the next word
            f(start, w * 64 + position - start);
            start = -1;
        }
    }
    if (start >= 0) f(start, words * 64 - start);
}

} // namespace

FrameStore::FrameStore(int entityCapacity, std::span<const uint32_t> blockBytes)
    : m_capacity((entityCapacity + 63) / 64 * 64), m_words(m_capacity / 64), m_types(ComponentRegistry::Get().Count()) {
    const ComponentRegistry& types = ComponentRegistry::Get();
    size_t versions = Aligned(sizeof(Head));
    size_t alive = versions + Aligned(size_t(m_capacity) * 4);
    size_t presence = alive + Aligned(size_t(m_words) * 8);
    size_t at = presence + Aligned(size_t(m_words) * 8 * size_t(m_types));
    std::vector<size_t> blocks;
    for (uint32_t bytes : blockBytes) {
        m_headBytes = at;
        blocks.push_back(at);
        at += Aligned(bytes);
    }
    if (blocks.empty()) m_headBytes = at;
    // The tables are sized for the full capacity; the operating system allocates only the pages in use.
    std::vector<size_t> tables{0};
    for (int t = 1; t < m_types; ++t) {
        at = Aligned(at, 64);
        tables.push_back(at);
        at += size_t(types[t].Size) * size_t(m_capacity);
    }
    size_t arena = Aligned(at, 4096);
    m_mapped = arena + HeapCapacity;
    void* memory = mmap(nullptr, m_mapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    m_memory = static_cast<std::byte*>(memory);
    m_head = reinterpret_cast<Head*>(m_memory);
    m_versions = reinterpret_cast<int32_t*>(m_memory + versions);
    m_alive = reinterpret_cast<uint64_t*>(m_memory + alive);
    m_presence = reinterpret_cast<uint64_t*>(m_memory + presence);
    for (int t = 1; t < m_types; ++t) m_tables[t] = {m_memory + tables[size_t(t)], types[t].Size};
    for (size_t block : blocks) m_blocks.push_back(m_memory + block);
    m_arena = m_memory + arena;
    m_heap.Bind(m_arena, HeapCapacity, &m_head->Heap);
    Clear();
}

FrameStore::~FrameStore() { munmap(m_memory, m_mapped); }

void FrameStore::Clear() {
    if (!m_blocks.empty()) std::memset(m_blocks.back(), 0, m_head->LastBlockUsed);
    std::memset(m_memory, 0, m_headBytes);
    for (int i = 0; i < m_capacity; ++i) m_versions[i] = 1;
    m_heap.Reset();
}

int FrameStore::AliveCount() const {
    int count = 0;
    for (int w = 0; w < HighWords(); ++w) count += std::popcount(m_alive[w]);
    return count;
}

EntityHandle FrameStore::Create() {
    for (int w = 0; w < m_words; ++w) {
        if (m_alive[w] == ~uint64_t(0)) continue;
        int bit = std::countr_one(m_alive[w]);
        m_alive[w] |= uint64_t(1) << bit;
        m_head->HighWords = std::max(m_head->HighWords, uint32_t(w + 1));
        int index = w * 64 + bit;
        return {index, m_versions[index]};
    }
    throw common::InvalidOperationError("the frame holds no more entities");
}

void FrameStore::Destroy(EntityHandle e) {
    ASSERT(Exists(e), "an entity is destroyed twice");
    m_alive[e.Index >> 6] &= ~(uint64_t(1) << (e.Index & 63));
    int32_t& version = m_versions[e.Index];
    version = version == INT32_MAX ? 1 : version + 1;
}

std::byte* FrameStore::Add(int type, int index) {
    ASSERT(IsAlive(index) && !Has(type, index), "a component is added twice, or to no entity");
    Row(type)[index >> 6] |= uint64_t(1) << (index & 63);
    ++m_head->Counts[type];
    std::byte* data = Data(type, index);
    std::memset(data, 0, m_tables[type].Size);
    return data;
}

void FrameStore::Remove(int type, int index) {
    ASSERT(Has(type, index), "a component is removed twice");
    Row(type)[index >> 6] &= ~(uint64_t(1) << (index & 63));
    --m_head->Counts[type];
}

void FrameStore::CopyFrom(const FrameStore& other) {
    ASSERT(m_mapped == other.m_mapped && m_headBytes == other.m_headBytes, "a frame of another shape is copied");
    std::memcpy(m_memory, other.m_memory, m_headBytes);
    if (!m_blocks.empty()) std::memcpy(m_blocks.back(), other.m_blocks.back(), m_head->LastBlockUsed);
    for (int t = 1; t < m_types; ++t) {
        if (m_head->Counts[t] == 0) continue;
        Table to = m_tables[t];
        const std::byte* from = other.m_tables[t].Data;
        ForEachRun(Row(t), HighWords(), [&](int first, int count) {
            size_t offset = size_t(first) * to.Size;
            std::memcpy(to.Data + offset, from + offset, size_t(count) * to.Size);
        });
    }
    std::memcpy(m_arena, other.m_arena, m_heap.Used());
}

size_t FrameStore::BytesInUse() const {
    size_t bytes = m_headBytes + m_heap.Used() + (m_blocks.empty() ? 0 : m_head->LastBlockUsed);
    for (int t = 1; t < m_types; ++t) bytes += size_t(m_head->Counts[t]) * m_tables[t].Size;
    return bytes;
}

void FrameStore::Serialize(StateSerializer& s) {
    const ComponentRegistry& types = ComponentRegistry::Get();
    uint32_t high = m_head->HighWords;
    s.Raw(&high, sizeof high);
    if (high > uint32_t(m_words)) throw common::DataError("more entities than the frame can hold");
    m_head->HighWords = high;
    s.Raw(m_versions, high * 64 * 4);
    s.Raw(m_alive, high * 8);
    if (s.Reading() && std::any_of(m_versions, m_versions + high * 64, [](int32_t version) { return version <= 0; }))
        throw common::DataError("an entity without a version");
    for (int t = 1; t < m_types; ++t) {
        if (!types[t].Serialize) continue;    // an unused type number
        uint8_t any = m_head->Counts[t] != 0; // one byte instead of a presence row: most types have no components
        s.Raw(&any, 1);
        if (!any) continue;
        uint64_t* row = Row(t);
        s.Raw(row, high * 8);
        if (s.Reading()) m_head->Counts[t] = 0;
        for (uint32_t w = 0; w < high; ++w) {
            if (row[w] & ~m_alive[w]) throw common::DataError("a component without an entity");
            for (uint64_t bits = row[w]; bits; bits &= bits - 1) {
                int index = int(w) * 64 + std::countr_zero(bits);
                if (s.Reading()) {
                    ++m_head->Counts[t];
                    std::memset(Data(t, index), 0, types[t].Size);
                }
                types[t].Serialize(s, Data(t, index));
            }
        }
    }
}

} // namespace lockstep
