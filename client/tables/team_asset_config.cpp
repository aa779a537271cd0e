#include "client/tables/team_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(TeamAssetConfig)
} // namespace client
