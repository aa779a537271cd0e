#include "client/effects/visibility.h"

#include "engine/reflect/register.h"

namespace client {

COMPONENT(CameraVisibility, Component)

} // namespace client
