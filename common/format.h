#pragma once
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Formats texts with placeholders such as "{0}" and "{1:D2}", for logs and for the player.
namespace common {

template <class T>
concept HasToText = requires(const T& value) {
    { ToText(value) } -> std::convertible_to<std::string>;
};

// A value for a placeholder. For other types, define a function ToText(value) in their namespace.
class FormatArg {
  public:
    template <std::integral T>
    FormatArg(T value) : m_kind(KindOf<T>()), m_number(int64_t(value)) {}
    template <class T>
    requires(std::is_enum_v<T> && !HasToText<T>)
    FormatArg(T value) : m_kind(Kind::Int), m_number(int64_t(value)) {}
    FormatArg(double value) : m_kind(Kind::Real), m_real(value) {}
    FormatArg(float value) : m_kind(Kind::Single), m_real(value) {}
    FormatArg(std::string_view text) : m_text(text) {}
    FormatArg(const char* text) : m_text(text ? text : "") {}
    FormatArg(const std::string& text) : m_text(text) {}
    template <HasToText T>
    FormatArg(const T& value) : m_owned(ToText(value)), m_isOwned(true) {}

    void AppendTo(std::string& out, std::string_view spec) const;

  private:
    enum class Kind : uint8_t { Text, Int, UInt, Bool, Real, Single };
    template <class T>
    static constexpr Kind KindOf() {
        return std::same_as<T, bool> ? Kind::Bool : std::is_unsigned_v<T> ? Kind::UInt : Kind::Int;
    }
    Kind m_kind = Kind::Text;
    int64_t m_number = 0;
    double m_real = 0;
    std::string_view m_text;
    std::string m_owned;
    bool m_isOwned = false;
};

// FormatError for a placeholder without a value or an unmatched brace. "{{" and "}}" are braces.
std::string FormatList(std::string_view text, std::span<const FormatArg> args);

template <class... Args>
std::string Format(std::string_view text, const Args&... args) {
    const FormatArg list[] = {FormatArg(args)..., FormatArg(0)};
    return FormatList(text, std::span(list, sizeof...(args)));
}

} // namespace common
