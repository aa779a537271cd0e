#include "client/tables/challenge_asset_config.h"

#include "client/bridge/numbers.h"
#include "client/net/battle_match_data.h"
#include "client/net/room_players.h"
#include "client/tables/table_load.h"

namespace client {
namespace {

struct ChallengePlayer { // as its file has it
    int32_t roleId = 1001, skinId = 100101, level = 1;
    std::string equips;
    int32_t flag = 0;
    glm::vec3 v3{0}; // where it starts
    sim::BotType botType{};
    int32_t botStrength = 0;
    std::string cultivateIds;
    int32_t deathBoxSkinId = 0, killEffectId = 0;
    std::string propSkinIds;
    RECORD(ChallengePlayer, 0, roleId, skinId, level, equips, flag, v3, botType, botStrength, cultivateIds,
           deathBoxSkinId, killEffectId, propSkinIds)
};
struct ChallengePlayers {
    std::vector<ChallengePlayer> players;
    RECORD(ChallengePlayers, 0, players)
};

} // namespace

std::vector<LocalPlayData> ChallengeAssetConfig::Players(const std::string& mapName) {
    std::string map = MapAssetPath(mapName); // "Maps/Yard"
    std::string key = "Assets/Packages/Configs/Challenges/" + map.substr(map.find('/') + 1) + ".asset";
    std::vector<LocalPlayData> players;
    if (!engine::IsAsset(key)) return players;
    for (const ChallengePlayer& each : engine::Load<ChallengePlayers>(key).players) {
        LocalPlayData& player = players.emplace_back();
        player.roleId = each.roleId;
        player.skinId = each.skinId;
        player.level = each.level;
        player.equips = each.equips;
        player.flag = each.flag;
        player.v3 = ToSim(each.v3);
        player.botType = each.botType;
        player.botStrength = each.botStrength;
        player.cultivateIds = each.cultivateIds;
        player.deathBoxSkinId = each.deathBoxSkinId;
        player.killEffectId = each.killEffectId;
        player.propSkinIds = each.propSkinIds;
    }
    return players;
}

} // namespace client
