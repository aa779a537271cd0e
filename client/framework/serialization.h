#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "common/ordered_map.h"
#include "common/record.h"

// Wraps lists and maps in records, for JSON files whose outermost value must be an object.
namespace client {

template <class... T>
struct Serialization;

template <class T>
struct Serialization<T> { // {"target": [...]}
    std::vector<T> target;
    RECORD(Serialization, 0, target)
    const std::vector<T>& ToList() const { return target; }
};

template <class Key, class Value>
struct Serialization<Key, Value> { // {"keys": [...], "values": [...]}
    std::vector<Key> keys;
    std::vector<Value> values;
    RECORD(Serialization, 0, keys, values)

    Serialization() = default;
    template <class Map>
    explicit Serialization(const Map& map) {
        for (const auto& [key, value] : map) {
            keys.push_back(key);
            values.push_back(value);
        }
    }
    // Surplus keys or values are ignored. ArgumentError: duplicate key.
    common::OrderedMap<Key, Value> ToDictionary() const {
        common::OrderedMap<Key, Value> map;
        for (size_t i = 0; i < std::min(keys.size(), values.size()); ++i) map.Add(keys[i], values[i]);
        return map;
    }
};

} // namespace client
