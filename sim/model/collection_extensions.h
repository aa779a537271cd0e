#pragma once
#include <algorithm>
#include <vector>

#include "common/errors.h"
#include "lockstep/frame/collections.h"

// Helpers for collections.
namespace sim {

namespace CollectionExtensions {
template <class T>
bool IsContained(lockstep::FrameList<T> list, const T& item) {
    return list.Contains(item);
}
} // namespace CollectionExtensions

namespace ArrayExtensions {
// Grows the array once if it is shorter than size: to twice its length, at most max. Returns whether it was shorter; it
// may still be too short then.
template <class T>
bool CheckArraySize(std::vector<T>& array, size_t size, size_t max) {
    if (array.size() >= size) return false;
    array.resize(std::max(array.size(), std::min(array.size() * 2, max)));
    return true;
}
} // namespace ArrayExtensions

// Compares two sequences as multisets, regardless of order. Null: no sequence.
template <class T, class Equal = std::equal_to<T>, class Hash = std::hash<T>>
struct MultiSetComparer {
    static bool Equals(const std::vector<T>* first, const std::vector<T>* second) {
        if (!first || !second) return first == second;
        return std::is_permutation(first->begin(), first->end(), second->begin(), second->end(), Equal());
    }
    static int32_t GetHashCode(const std::vector<T>* sequence) { // independent of the order
        if (!sequence) throw common::ArgumentNullError("enumerable");
        uint32_t hash = 17;
        for (const T& item : *sequence) hash ^= uint32_t(Hash()(item));
        return int32_t(hash);
    }
};

} // namespace sim
