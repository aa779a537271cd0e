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
#include "server/base/names.h"
#include "server/base/rate_limiter.h"

namespace server {

// What somebody may list, name or repeat in one message. No page of the game shows longer lists, and whatever he
// repeats in one that asks for things counts once.
constexpr size_t MostListed = 100, LongestText = 4096, LongestJson = 8192; // the last: of any kind
constexpr ptrdiff_t MostValues = 1000;

// Reading JSON takes as long as it has values, which may be two bytes each: it is looked at first. DataError: no game
// sends so many.
inline void LimitValues(std::string_view json) {
    const auto isNext = [](char sign) { return sign == ',' || sign == '[' || sign == '{'; };
    if (std::ranges::count_if(json, isNext) > MostValues) throw common::DataError("it has too many values");
}

// Whatever comes from the network goes through this as soon as it is a record. DataError: nobody's game says such a
// thing.
template <class T>
void Limit(T& value) {
    if constexpr (std::same_as<T, std::string>) {
        if (value.size() > LongestText) throw common::DataError("a text is too long");
        if (!IsUtf8(value)) throw common::DataError("a text has no sound letters");
    } else if constexpr (common::JsonOptional<T>) {
        if (value) Limit(*value);
    } else if constexpr (common::IsRecord<T>) {
        common::ForEachField(value, [](std::string_view, auto& field) { Limit(field); });
    } else if constexpr (std::same_as<T, std::vector<int32_t>> || std::same_as<T, std::vector<std::string>>) {
        std::set<typename T::value_type> known;
        std::erase_if(value,
                      [&](const auto& each) { return known.size() >= MostListed || !known.insert(each).second; });
        if constexpr (std::same_as<T, std::vector<std::string>>) std::ranges::for_each(value, Limit<std::string>);
    } else if constexpr (requires { typename T::value_type; }) {
        if constexpr (common::IsRecord<typename T::value_type>) {
            if (value.size() > MostListed) throw common::DataError("a list is too long");
            for (auto& each : value) Limit(each);
        }
    }
}

} // namespace server
