#pragma once
#include <string>
#include <vector>

#include "client/tables/stored_player.h"

namespace client {

// Who fights in a challenge's battle, the own hero first: content/Packages/Configs/Challenges/MAP.json.
struct ChallengeAssetConfig {
    static std::vector<StoredPlayer> Players(const std::string& mapName); // none for a map without a challenge
};

} // namespace client
