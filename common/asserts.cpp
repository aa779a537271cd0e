#include "common/asserts.h"

#ifdef ASSERTIONS
#include <cstdio>
#include <cstdlib>

#include "common/log.h"

namespace common {

void FailAssertion(const char* file, int line, const char* breach) {
    std::fprintf(stderr, "%s:%d: %s%s\n", file, line, breach, SimLog::CallStack().c_str());
    std::abort();
}

} // namespace common
#endif
