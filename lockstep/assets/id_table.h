#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "lockstep/assets/asset.h"

namespace lockstep {

// A lock-free hash table of assets by id. One thread at a time may add while any thread looks up: a slot's id is
// written last, and outgrown tables are kept as long as the registry.
class IdTable {
  public:
    IdTable() { Grow(256); }
    SimAsset* Find(AssetId id) const {
        const Table& table = *m_now.load(std::memory_order_acquire);
        for (size_t i = Start(id);; ++i) {
            const Slot& slot = table.Slots[i & table.Mask];
            uint64_t found = slot.Id.load(std::memory_order_acquire);
            if (found == id.Value) return slot.Asset;
            if (found == 0) return nullptr;
        }
    }
    void Add(AssetId id, SimAsset* asset) {
        if ((m_count + 1) * 2 > m_tables.back()->Mask) Grow((m_tables.back()->Mask + 1) * 2);
        m_count += Put(*m_tables.back(), id, asset);
    }

  private:
    struct Slot {
        std::atomic<uint64_t> Id{0};
        SimAsset* Asset = nullptr;
    };
    struct Table {
        explicit Table(size_t size) : Mask(size - 1), Slots(new Slot[size]) {}
        size_t Mask;
        std::unique_ptr<Slot[]> Slots;
    };
    static size_t Start(AssetId id) { return size_t(id.Value * 0x9E3779B97F4A7C15ull >> 32); }
    static bool Put(Table& table, AssetId id, SimAsset* asset) {
        for (size_t i = Start(id);; ++i) {
            Slot& slot = table.Slots[i & table.Mask];
            uint64_t found = slot.Id.load(std::memory_order_relaxed);
            if (found == id.Value) return false;
            if (found != 0) continue;
            slot.Asset = asset;
            slot.Id.store(id.Value, std::memory_order_release);
            return true;
        }
    }
    void Grow(size_t size) {
        auto table = std::make_unique<Table>(size);
        if (!m_tables.empty())
            for (size_t i = 0; i <= m_tables.back()->Mask; ++i)
                if (const Slot& slot = m_tables.back()->Slots[i]; slot.Id != 0) Put(*table, {slot.Id}, slot.Asset);
        m_now.store(table.get(), std::memory_order_release);
        m_tables.push_back(std::move(table));
    }

    std::vector<std::unique_ptr<Table>> m_tables;
    std::atomic<Table*> m_now{nullptr};
    size_t m_count = 0;
};

} // namespace lockstep
