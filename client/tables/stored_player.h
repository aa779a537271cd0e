#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/record.h"
#include "sim/model/bot_type.h"

// Players and robots of offline battles, as challenges and scenes write them.
namespace client {

struct StoredCustomData { // how a bot plays, where it isn't as its hero always does
    std::string graphId;
    std::vector<std::string> GOAPRootGUIDs, GOAPBbiGUIDs; // paths of the simulation's assets
    RECORD(StoredCustomData, 0, graphId, GOAPRootGUIDs, GOAPBbiGUIDs)
};
struct StoredPlayer {
    int32_t roleId = 1001, skinId = 100101, level = 1;
    std::string equips;
    int32_t flag = 0;
    glm::vec3 v3{0}; // where it starts
    sim::BotType botType{};
    int32_t botStrength = 0;
    std::string cultivateIds;
    int32_t deathBoxSkinId = 0, killEffectId = 0;
    std::string propSkinIds;
    StoredCustomData customData;
    RECORD(StoredPlayer, 0, roleId, skinId, level, equips, flag, v3, botType, botStrength, cultivateIds, deathBoxSkinId,
           killEffectId, propSkinIds, customData)
};
struct StoredRobot {
    int32_t roleId = 1001, skinId = 100101, level = 1;
    StoredCustomData customData;
    RECORD(StoredRobot, 0, roleId, skinId, level, customData)
};

} // namespace client
