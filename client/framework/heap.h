#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "common/errors.h"

namespace client {

struct IHeapNode {
    virtual ~IHeapNode() = default;
    int32_t HeapIndex = 0; // index in the heap's list
};

// A binary heap whose elements know their index, so that ModifyValue can move a changed one. T points to IHeapNodes
// that can be compared: Heap<Vertex*>, with an operator<=> of Vertex.
template <class T>
class Heap {
  public:
    using Compare = std::function<bool(const T& a, const T& b)>; // a belongs above b
    using List = std::shared_ptr<std::vector<T>>;                // the heap orders the given list in place
    virtual ~Heap() = default;

    static Heap CreateMaxHeap(List a = nullptr) { return Heap(larger, std::move(a)); }
    static Heap CreateMinHeap(List a = nullptr) { return Heap(smaller, std::move(a)); }

    int32_t Size() const { return int32_t(_A->size()); }
    const T& Top() const { return At(0); }
    T ExtractTop() {
        if (_A->empty()) throw common::InvalidOperationError("Heap underflow");
        T top = _A->front();
        _A->front() = _A->back();
        _A->front()->HeapIndex = 0;
        _A->pop_back();
        Heapify(0);
        return top;
    }
    void Insert(T val) {
        _A->push_back(val);
        ModifyValue(Size() - 1, val);
    }
    virtual void ModifyValue(int32_t i, T val) {
        At(i) = val;
        val->HeapIndex = i;
        Heapify(i);
        if (val->HeapIndex != i) return;
        for (; i > 0 && _compareFunc(At(i), At((i - 1) / 2)); i = (i - 1) / 2) Swap(i, (i - 1) / 2);
    }

  protected:
    explicit Heap(Compare compare, List a = nullptr)
        : _A(a ? std::move(a) : std::make_shared<std::vector<T>>()), _compareFunc(std::move(compare)) {
        for (int32_t n = Size() / 2; n >= 0; --n) Sift(n);
    }
    virtual void Heapify(int32_t i) { Sift(i); }
    void Swap(int32_t i, int32_t j) {
        std::swap(At(i), At(j));
        At(i)->HeapIndex = i;
        At(j)->HeapIndex = j;
    }

  private:
    static bool larger(const T& a, const T& b) { return *a > *b; }
    static bool smaller(const T& a, const T& b) { return *a < *b; }
    T& At(int32_t i) const {
        if (i < 0 || i >= Size()) throw common::IndexOutOfRangeError();
        return (*_A)[size_t(i)];
    }
    void Sift(int32_t i) { // down, until the children are in order
        while (true) {
            int32_t best = i;
            for (int32_t child : {2 * i + 1, 2 * i + 2})
                if (child < Size() && _compareFunc(At(child), At(best))) best = child;
            if (best == i) return;
            Swap(i, best);
            i = best;
        }
    }

    List _A;
    Compare _compareFunc;
};

} // namespace client
