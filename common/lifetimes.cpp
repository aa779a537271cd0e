#include "common/lifetimes.h"

#include <deque>
#include <utility>

namespace common {

struct Resettable {
    Lifetime Owner;
    std::function<void()> Reset;
};
static std::deque<Resettable>& Values() {
    // Created on first use and never destroyed, as static objects of any file register here.
    static auto& values = *new std::deque<Resettable>;
    return values;
}

void OnLifetimeEnd(Lifetime lifetime, std::function<void()> reset) { Values().push_back({lifetime, std::move(reset)}); }

void EndLifetime(Lifetime lifetime) {
    for (size_t i = Values().size(); i-- > 0;) // a reset value may register another one
        if (Values()[i].Owner >= lifetime) Values()[i].Reset();
}

} // namespace common
