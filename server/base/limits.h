#pragma once
#include <algorithm>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "common/errors.h"
#include "common/json_record.h"
#include "common/rate_limiter.h"
#include "server/base/names.h"

namespace server {

using common::RateLimiter;

// Limits for one message from the network. No page of the game shows longer lists; duplicates in a list of ids count
// once.
constexpr size_t MaxListItems = 100;
constexpr size_t MaxTextBytes = 4096, MaxJsonBytes = 8192; // bytes of one string, of a stored JSON text
constexpr ptrdiff_t MaxJsonValues = 1000;

// Parsing time grows with the number of values, which may take only two bytes each, so they are counted before parsing.
// Throws DataError when there are too many.
inline void LimitValues(std::string_view json) {
    const auto isNext = [](char sign) { return sign == ',' || sign == '[' || sign == '{'; };
    if (std::ranges::count_if(json, isNext) > MaxJsonValues) throw common::DataError("too many values in the JSON");
}

// Every record from the network must pass through this right after parsing. Throws DataError for invalid UTF-8 and for
// texts and lists that are too long; lists of ids and strings are shortened instead.
template <class T>
void Limit(T& value) {
    if constexpr (std::same_as<T, std::string>) {
        if (value.size() > MaxTextBytes) throw common::DataError("a text is too long");
        if (!IsUtf8(value)) throw common::DataError("a text is not valid UTF-8");
    } else if constexpr (common::JsonOptional<T>) {
        if (value) Limit(*value);
    } else if constexpr (common::IsRecord<T>) {
        common::ForEachField(value, [](std::string_view, auto& field) { Limit(field); });
    } else if constexpr (std::same_as<T, std::vector<int32_t>> || std::same_as<T, std::vector<std::string>>) {
        std::set<typename T::value_type> known;
        std::erase_if(value,
                      [&](const auto& each) { return known.size() >= MaxListItems || !known.insert(each).second; });
        if constexpr (std::same_as<T, std::vector<std::string>>) std::ranges::for_each(value, Limit<std::string>);
    } else if constexpr (requires { typename T::value_type; }) {
        if constexpr (common::IsRecord<typename T::value_type>) {
            if (value.size() > MaxListItems) throw common::DataError("a list is too long");
            for (auto& each : value) Limit(each);
        }
    }
}

} // namespace server
