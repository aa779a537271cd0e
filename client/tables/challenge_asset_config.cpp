#include "client/tables/challenge_asset_config.h"

#include "client/framework/game_data.h"
#include "client/tables/table_load.h"
#include "sim/setup/map_path.h"

namespace client {
namespace {

struct ChallengePlayers {
    std::vector<StoredPlayer> players;
    RECORD(ChallengePlayers, 0, players)
};

} // namespace

std::vector<StoredPlayer> ChallengeAssetConfig::Players(const std::string& mapName) {
    const std::string key = "Assets/Packages/Configs/Challenges/" + sim::RulesName(mapName) + ".asset";
    if (!engine::IsAsset(key)) return {};
    std::vector<StoredPlayer> players = engine::Load<ChallengePlayers>(key).players;
    for (StoredPlayer& player : players) {
        if (player.roleId != 0) continue;
        player.roleId = GameData::AvatarId();
        player.skinId = GameData::SkinId != 0 ? GameData::SkinId : player.roleId * 100 + 1;
    }
    return players;
}

} // namespace client
