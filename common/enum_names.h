#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Names of an enumeration's members, for content files, text dumps and Format. Declared by one line after the
// enumeration:
//     enum class ControlType : int32_t { None, Repel, ForcedMove };
//     ENUM_NAMES(ControlType, None, Repel, ForcedMove)
namespace common {

struct EnumNameList {
    std::string_view Names; // separated by ", "
    std::span<const int64_t> Values;
};
// The member's name, or the number if the value has none.
std::string EnumToText(const EnumNameList& names, int64_t value);
// Parses a member's name, or flags combined as "A|B". False: unknown name.
bool EnumFromText(const EnumNameList& names, std::string_view text, int64_t* value);

template <class T, size_t N>
constexpr std::array<int64_t, N> EnumValues(const T (&members)[N]) {
    std::array<int64_t, N> values{};
    for (size_t i = 0; i < N; ++i) values[i] = int64_t(members[i]);
    return values;
}

} // namespace common

#define ENUM_NAMES(Type, ...)                                                                            \
    struct Type##EnumNames {                                                                             \
        using enum Type;                                                                                 \
        static constexpr Type Members[] = {__VA_ARGS__};                                                 \
        static constexpr auto Values = ::common::EnumValues(Members);                                    \
    };                                                                                                   \
    constexpr ::common::EnumNameList EnumNames(Type) { return {#__VA_ARGS__, Type##EnumNames::Values}; } \
    inline std::string ToText(Type value) { return ::common::EnumToText(EnumNames(value), int64_t(value)); }
