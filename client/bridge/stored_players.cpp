#include "client/bridge/stored_players.h"

#include "client/bridge/numbers.h"
#include "lockstep/assets/asset.h"

namespace client {

static std::optional<std::vector<uint64_t>> IdsOf(const std::vector<std::string>& paths) {
    if (paths.empty()) return {};
    std::vector<uint64_t> ids;
    for (const std::string& path : paths) ids.push_back(lockstep::AssetIdOf(path).Value);
    return ids;
}
static wire::PlayerCustomData ToData(const StoredCustomData& stored) {
    wire::PlayerCustomData data{{}, IdsOf(stored.GOAPRootGUIDs), IdsOf(stored.GOAPBbiGUIDs)};
    if (!stored.graphId.empty()) data.graphId = stored.graphId;
    return data;
}

LocalPlayData ToPlayer(const StoredPlayer& stored) {
    return {stored.roleId,
            stored.skinId,
            stored.level,
            stored.equips,
            stored.flag,
            ToSim(stored.v3),
            stored.botType,
            stored.botStrength,
            stored.cultivateIds,
            stored.deathBoxSkinId,
            stored.killEffectId,
            stored.propSkinIds,
            ToData(stored.customData)};
}
LocalRobotData ToRobot(const StoredRobot& stored) {
    return {stored.roleId, stored.skinId, stored.level, ToData(stored.customData)};
}

} // namespace client
