#pragma once
#include <algorithm>
#include <vector>

#include "lockstep/frame/collections.h"
#include "lockstep/physics/physics.h"
#include "sim/model/core.h"

// Deterministic sorting for the simulation. The final order of equal elements depends on the exact sequence of moves
// and must be the same on every peer, so don't replace the algorithm.
namespace sim::SortUtil {

// Partitions the range around the pivot items[start] and returns the pivot's final index. compare(pivot, item) is below
// 0 if the pivot comes first.
template <class T, class Compare>
int Partition(T* items, const Compare& compare, int start, int end) {
    T pivot = items[start];
    while (start < end) {
        while (start < end && compare(pivot, items[end]) <= 0) --end;
        items[start] = items[end];
        while (start < end && compare(pivot, items[start]) >= 0) ++start;
        items[end] = items[start];
    }
    items[start] = pivot;
    return start;
}

// Recurses into the shorter side to bound the stack depth. The order of the two doesn't affect the result.
template <class T, class Compare>
void QuickSort(T* items, const Compare& compare, int start, int end) {
    while (start < end) {
        int middle = Partition(items, compare, start, end);
        if (middle - start < end - middle) {
            QuickSort(items, compare, start, middle - 1);
            start = middle + 1;
        } else {
            QuickSort(items, compare, middle + 1, end);
            end = middle - 1;
        }
    }
}

template <class T, class Compare>
void Sort(FrameList<T> list, const Compare& compare) {
    QuickSort(list.Data(), compare, 0, list.Count() - 1);
}
template <class T>
void Sort(FrameList<T> list) {
    Sort(list, [](const T& a, const T& b) { return a < b ? -1 : b < a ? 1 : 0; });
}

// Orders hits by distance of the entity to the point. Static colliders and entities without a pose compare equal to all
// others.
int SortHitCollection3DFunc(const HitRecord3D& a, const HitRecord3D& b, ThreadFrameView frame, FixedVector3 point);
void SortHitCollection3D(HitList3D& hits, ThreadFrameView frame, FixedVector3 point);
template <class Compare> // compare(a, b, frame, point)
void SortHitCollection3D(HitList3D& hits, ThreadFrameView frame, FixedVector3 point, const Compare& compare) {
    QuickSort(
        hits.Data(), [&](const HitRecord3D& a, const HitRecord3D& b) { return compare(a, b, frame, point); }, 0,
        hits.Count() - 1);
}

} // namespace sim::SortUtil
