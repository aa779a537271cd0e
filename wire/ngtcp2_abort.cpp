// Replaces the C library's abort and __assert_fail in the whole program. ngtcp2 calls them when it meets a fault of its
// own, and a peer's packets can cause that: with 0.12, two packets of an unauthenticated client do. An exception then
// ends only the connection. It unwinds through C functions, which have the tables for that on 64-bit Linux.
#include "wire/ngtcp2_abort.h"

#include <dlfcn.h>

#include <cstring>

namespace wire {

Ngtcp2Aborted::~Ngtcp2Aborted() = default;

static void ThrowIfInNgtcp2(const void* caller, const char* problem) {
    Dl_info from;
    if (dladdr(caller, &from) != 0 && std::strstr(from.dli_fname, "libngtcp2")) throw Ngtcp2Aborted(problem);
}
[[noreturn]] void OnFailedAssertion(const char* text, const char* file, unsigned line,
                                    const char* function) asm("__assert_fail");
void OnFailedAssertion(const char* text, const char* file, unsigned line, const char* function) {
    ThrowIfInNgtcp2(__builtin_return_address(0), text);
    static const auto original = reinterpret_cast<decltype(&OnFailedAssertion)>(dlsym(RTLD_NEXT, "__assert_fail"));
    for (;;) original(text, file, line, function);
}
[[noreturn]] void OnAbort() asm("abort");
void OnAbort() {
    ThrowIfInNgtcp2(__builtin_return_address(0), "ngtcp2 has called abort");
    static const auto original = reinterpret_cast<decltype(&OnAbort)>(dlsym(RTLD_NEXT, "abort"));
    for (;;) original();
}

} // namespace wire
