#pragma once

// Preconditions whose violation would corrupt data unnoticed:
//     ASSERT(!Has(type, index), "a component is added twice");
// A failed assertion aborts builds with ASSERTIONS (see CMakeLists.txt); release builds don't contain them. README.md
// explains when to use an assertion and when an exception.
#ifdef ASSERTIONS
#define ASSERT(isKept, breach) ((isKept) ? void() : common::FailAssertion(__FILE__, __LINE__, breach))
#else
#define ASSERT(isKept, breach) static_cast<void>(sizeof((isKept) ? 1 : 0))
#endif

namespace common {

#ifdef ASSERTIONS
[[noreturn]] void FailAssertion(const char* file, int line, const char* breach); // logs the call stack and aborts

// Tracks whether an operation is running, for assertions only:
//     common::RunningFlag m_isStepping;    common::RunningScope stepping(m_isStepping);
//     ASSERT(!m_isStepping, "...");
struct RunningFlag {
    int Depth = 0;
    explicit operator bool() const { return Depth > 0; }
};
struct RunningScope {
    explicit RunningScope(RunningFlag& what) : What(what) { ++What.Depth; }
    ~RunningScope() { --What.Depth; }
    RunningFlag& What;
};
#else
struct RunningFlag {
    explicit operator bool() const; // not defined: only assertions may call it
};
struct RunningScope {
    explicit RunningScope(RunningFlag&) {}
};
#endif

} // namespace common
