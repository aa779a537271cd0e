#include "client/framework/console.h"

#include <algorithm>
#include <cstdio>
#include <deque>
#include <mutex>

namespace client::Console {

constexpr size_t MaxLines = 400;

namespace {
struct State {
    std::mutex Lock;
    std::deque<Line> Lines;
    int64_t Count = 0;
};
State& The() {
    static auto& state = *new State; // never destroyed: static destructors may log
    return state;
}
} // namespace

void Write(common::SimLog::Level level, std::string_view text) {
    std::lock_guard lock(The().Lock);
    std::fprintf(stderr, "%.*s\n", int(text.size()), text.data());
    if (The().Lines.size() == MaxLines) The().Lines.pop_front();
    The().Lines.push_back({level, std::string(text)});
    ++The().Count;
}
int64_t Count() {
    std::lock_guard lock(The().Lock);
    return The().Count;
}
std::vector<Line> Last(size_t count) {
    std::lock_guard lock(The().Lock);
    const std::deque<Line>& lines = The().Lines;
    return {lines.end() - std::ptrdiff_t(std::min(count, lines.size())), lines.end()};
}

} // namespace client::Console
