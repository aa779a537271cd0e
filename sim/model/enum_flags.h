#pragma once
#include <cstdint>

// Defines | & ~ and HasFlag(set, flag) for an enumeration of flags. HasFlag is true if every bit of flag is set.
#define SIM_FLAGS(E)                                                                                   \
    constexpr E operator|(E a, E b) { return E(static_cast<uint32_t>(a) | static_cast<uint32_t>(b)); } \
    constexpr E operator&(E a, E b) { return E(static_cast<uint32_t>(a) & static_cast<uint32_t>(b)); } \
    constexpr E operator~(E a) { return E(~static_cast<uint32_t>(a)); }                                \
    constexpr E& operator|=(E& a, E b) { return a = a | b; }                                           \
    constexpr E& operator&=(E& a, E b) { return a = a & b; }                                           \
    constexpr bool HasFlag(E set, E flag) { return (set & flag) == flag; }
