// Weak bodies of what is declared here and not written yet: the real ones win. A class's own callbacks (OnEnable and
// the like) are added to its header together with its source file.
#include "client/effects/graphics_controller.h"
#include "client/effects/visibility.h"
#include "common/errors.h"

#define PENDING \
    { throw common::InvalidOperationError(std::string(__func__) + " isn't written yet."); }
#define WEAK __attribute__((weak))

namespace client {

WEAK void IFollowInfo::UpdateFollowPosition(Camera&, Object&, Canvas&, const Object&, glm::vec3, float) PENDING

} // namespace client
