#pragma once
#include <array>
#include <bit>
#include <compare>
#include <cstdint>
#include <functional>
#include <string>

#include "common/asserts.h"

// Small value types for component fields: references to entities, players and assets, and bit sets.
namespace lockstep {

// An index in the entity store and the version of its entity. All zero: no entity. The version rises when the index is
// reused, so handles of destroyed entities are invalid.
struct EntityHandle {
    int32_t Index = 0;
    int32_t Version = 0;

    constexpr bool operator==(const EntityHandle&) const = default;
    constexpr explicit operator bool() const { return Version != 0; }
    static constexpr EntityHandle None() { return {}; }
    constexpr uint64_t Raw() const { return uint32_t(Index) | uint64_t(uint32_t(Version)) << 32; }
    static constexpr EntityHandle FromRaw(uint64_t raw) {
        return {int32_t(uint32_t(raw)), int32_t(uint32_t(raw >> 32))};
    }
};
std::string ToText(EntityHandle entity); // "E.00012.003"
constexpr int32_t HashValue(EntityHandle e) { return int32_t(uint32_t(e.Index) * 59209u + uint32_t(e.Version)); }

constexpr int MaxSessionPlayers = 64;
constexpr int MaxTick = 1 << 28; // about 100 days; sums of a few ticks don't overflow

// A player's index in the session. Zero: none.
struct PlayerSlot {
    int32_t Value = 0; // index + 1

    constexpr PlayerSlot() = default;
    constexpr explicit PlayerSlot(int index) : Value(index + 1) {}
    constexpr bool operator==(const PlayerSlot&) const = default;
    constexpr int Index() const { return Value - 1; } // -1: none
    constexpr bool IsValid() const { return Value > 0; }
    constexpr bool IsWithinLimits() const { return Value >= 0 && Value <= MaxSessionPlayers; }
};
std::string ToText(PlayerSlot player);
constexpr int32_t HashValue(PlayerSlot p) { return p.Value; }

// A bool of fixed size for component layouts.
struct Bool32 {
    int32_t Value = 0;

    constexpr Bool32() = default;
    constexpr Bool32(bool value) : Value(value ? 1 : 0) {}
    constexpr operator bool() const { return Value != 0; }
};

// Number of an asset; 0: none.
struct AssetId {
    uint64_t Value = 0;

    constexpr auto operator<=>(const AssetId&) const = default;
    constexpr bool IsValid() const { return Value != 0; }
};
std::string ToText(AssetId id);
constexpr int32_t HashValue(AssetId id) { return int32_t(uint32_t(id.Value) ^ uint32_t(id.Value >> 32)); }

// A reference to an asset of any type. AssetRef<SimMap> and the like are typed ones with the same layout.
struct AssetLink {
    AssetId Id;

    constexpr bool operator==(const AssetLink&) const = default;
    constexpr bool IsValid() const { return Id.IsValid(); }
};
template <class Asset>
struct AssetRef : AssetLink {
    constexpr AssetRef() = default;
    constexpr explicit AssetRef(AssetId id) : AssetLink{id} {}
    AssetRef(const Asset* asset) : AssetLink{asset ? asset->Id : AssetId{}} {}
    constexpr bool operator==(const AssetRef&) const = default;
};
inline std::string ToText(const AssetLink& link) { return ToText(link.Id); }
constexpr int32_t HashValue(const AssetLink& link) { return HashValue(link.Id); }

// A set of N bits. Bit b is bit b % 64 of word b / 64.
template <int N, int32_t Seed>
struct BitSet {
    static constexpr int Length = N;
    std::array<uint64_t, (N + 63) / 64> Words{};

    constexpr bool operator==(const BitSet&) const = default;
    constexpr void Set(int bit) { Words[WordOf(bit)] |= uint64_t(1) << (bit & 63); }
    constexpr void Clear(int bit) { Words[WordOf(bit)] &= ~(uint64_t(1) << (bit & 63)); }
    constexpr bool IsSet(int bit) const { return Words[WordOf(bit)] >> (bit & 63) & 1; }
    constexpr void ClearAll() { Words = {}; }
    static constexpr BitSet FromArray(const std::array<uint64_t, (N + 63) / 64>& words) { return {words}; }
    static constexpr int32_t HashSeed = Seed;

  private:
    static constexpr int WordOf(int bit) {
        ASSERT(bit >= 0 && bit < N, "a bit out of range");
        return bit / 64;
    }
};
using BitSet22 = BitSet<22, 1457>;
using BitSet1024 = BitSet<1024, 1147>;

} // namespace lockstep

template <>
struct std::hash<lockstep::EntityHandle> {
    size_t operator()(lockstep::EntityHandle e) const { return size_t(e.Raw() * 0x9E3779B97F4A7C15ull >> 17); }
};
template <>
struct std::hash<lockstep::AssetId> {
    size_t operator()(lockstep::AssetId id) const { return size_t(id.Value); }
};
