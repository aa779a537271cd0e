#pragma once

// What callers must keep, where a breach would spoil something in silence:
//     ASSERT(!Has(type, index), "a component is added twice");
// Builds with ASSERTIONS (CMakeLists.txt tells which) end there; in a release nothing is left of it. The first page,
// README.md, tells when to write one and when an error.
#ifdef ASSERTIONS
#define ASSERT(isKept, breach) ((isKept) ? void() : common::FailAssertion(__FILE__, __LINE__, breach))
#else
#define ASSERT(isKept, breach) static_cast<void>(sizeof((isKept) ? 1 : 0))
#endif

namespace common {

#ifdef ASSERTIONS
[[noreturn]] void FailAssertion(const char* file, int line, const char* breach); // writes them and who called, and ends

// Whether something goes on now. Only assertions may ask:
//     common::GoingOn m_isStepping;    common::While stepping(m_isStepping);    ASSERT(!m_isStepping, "...");
struct GoingOn {
    int Depth = 0;
    explicit operator bool() const { return Depth > 0; }
};
struct While {
    explicit While(GoingOn& what) : What(what) { ++What.Depth; }
    ~While() { --What.Depth; }
    GoingOn& What;
};
#else
struct GoingOn {
    explicit operator bool() const; // defined nowhere: a release doesn't know
};
struct While {
    explicit While(GoingOn&) {}
};
#endif

} // namespace common
