#include "sim/tables/avatar_controller_config.h"

#include "sim/tables/table_load.h"

namespace sim {

TABLE_ASSET(AvatarControllerConfig)

} // namespace sim
