#pragma once
#include <string_view>

namespace common {

// The name of a type as in the source, for logs.
template <class T>
constexpr std::string_view TypeName() {
    std::string_view text = __PRETTY_FUNCTION__; // "... [with T = int; ...]" or "... [T = int]"
    text.remove_prefix(text.find("T = ") + 4);
    return text.substr(0, text.find_first_of(";]"));
}

} // namespace common
