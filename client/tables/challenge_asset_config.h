#pragma once
#include <string>
#include <vector>

#include "client/tables/stored_player.h"

namespace client {

// Participants of a challenge's battle, the player's own hero first. Stored in
// content/Packages/Configs/Challenges/MAP.json.
struct ChallengeAssetConfig {
    static std::vector<StoredPlayer> Players(const std::string& mapName); // empty if the map has no challenge
};

} // namespace client
