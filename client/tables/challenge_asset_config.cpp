#include "client/tables/challenge_asset_config.h"

#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/room_players.h"
#include "client/tables/stored_player.h"
#include "client/tables/table_load.h"

namespace client {
namespace {

struct ChallengePlayers {
    std::vector<StoredPlayer> players;
    RECORD(ChallengePlayers, 0, players)
};

} // namespace

std::vector<LocalPlayData> ChallengeAssetConfig::Players(const std::string& mapName) {
    std::string map = MapAssetPath(mapName); // "Maps/Yard"
    std::string key = "Assets/Packages/Configs/Challenges/" + map.substr(map.find('/') + 1) + ".asset";
    std::vector<LocalPlayData> players;
    if (!engine::IsAsset(key)) return players;
    for (const StoredPlayer& each : engine::Load<ChallengePlayers>(key).players) {
        LocalPlayData& player = players.emplace_back(each.ToPlayer());
        if (player.roleId != 0) continue;
        player.roleId = GameData::AvatarId();
        player.skinId = GameData::SkinId != 0 ? GameData::SkinId : player.roleId * 100 + 1;
    }
    return players;
}

} // namespace client
