#pragma once
#include <malloc.h>

#include <cstdlib>
#ifdef __SANITIZE_ADDRESS__
extern "C" size_t __sanitizer_get_current_allocated_bytes(); // the compiler's package lacks the header
#endif

// For tests that play many battles in a row: how many, from the environment, and whether memory grows.
namespace tests {

inline int Setting(const char* name, int otherwise) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : otherwise;
}
inline size_t BytesInUse() {
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    const auto info = mallinfo2();
    return info.uordblks + info.hblkhd;
#endif
}

} // namespace tests
