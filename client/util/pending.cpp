// Weak bodies of what the neighbours have declared and not written yet: the real ones win.
#include "client/framework/game_data.h"
#include "client/framework/version_info.h"

#define WEAK __attribute__((weak))

namespace client {

WEAK std::string GameData::UserToken() { return ""; }
WEAK const AssetCatalogSettings& AssetCatalogSettings::Instance() {
    static const AssetCatalogSettings settings;
    return settings;
}

} // namespace client
