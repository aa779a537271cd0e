#include "tools/pictures/allocations.h"

#include <cstdlib>
#include <new>

static thread_local uint64_t Count;
uint64_t tools::AllocationsOfThisThread() { return Count; }

#ifndef __SANITIZE_ADDRESS__
[[gnu::noinline]] void* operator new(size_t size) {
    ++Count;
    if (void* at = std::malloc(size ? size : 1)) return at;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* at) noexcept { std::free(at); }
[[gnu::noinline]] void operator delete(void* at, size_t) noexcept { std::free(at); }
#endif
