#include "tests/lockstep/frame_fixture.h"

#include "lockstep/assets/value_template.h"

namespace lockstep::tests {

[[maybe_unused]] static const bool Registered = [] {
    ComponentRegistry::Initialize([](ComponentRegistry& r) {
        r.Add<Health>();
        r.Add<Link>();
        r.Add<Bag>();
    });
    return true;
}();

} // namespace lockstep::tests
