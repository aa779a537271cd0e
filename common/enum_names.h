#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// One line behind an enumeration gives its members' names to content files, text dumps and Format:
//     enum class ControlType : int32_t { None, Repel, ForcedMove };
//     ENUM_NAMES(ControlType, None, Repel, ForcedMove)
namespace common {

struct EnumNameList {
    std::string_view Names; // as the line lists them, with ", " between
    std::span<const int64_t> Values;
};
// The member's name, or the number for a value without one.
std::string EnumToText(const EnumNameList& names, int64_t value);
// False: no such member. "A|B" joins the bits of flags.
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
