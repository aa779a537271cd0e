#pragma once
#include <string>
#include <vector>

namespace client {

struct LocalPlayData;

// Who fights in a challenge's battle, the own hero first: content/Packages/Configs/Challenges/MAP.json.
struct ChallengeAssetConfig {
    static std::vector<LocalPlayData> Players(const std::string& mapName); // none for a map without a challenge
};

} // namespace client
