#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/record.h"
#include "sim/model/bot_type.h"

// Players and bots of offline battles, as stored in challenges and scenes.
namespace client {

struct StoredCustomData { // overrides of a bot's behaviour
    std::string graphId;
    std::vector<std::string> GOAPRootGUIDs, GOAPBbiGUIDs; // asset paths of the simulation
    RECORD(StoredCustomData, 0, graphId, GOAPRootGUIDs, GOAPBbiGUIDs)
};
struct StoredPlayer {
    int32_t roleId = 1001, skinId = 100101, level = 1;
    std::string equips;
    int32_t flag = 0;
    glm::vec3 v3{0}; // start position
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
