#include "client/tables/stored_player.h"

#include "client/bridge/numbers.h"
#include "lockstep/assets/asset.h"

namespace client {

static std::optional<std::vector<uint64_t>> IdsOf(const std::vector<std::string>& paths) {
    if (paths.empty()) return {};
    std::vector<uint64_t> ids;
    for (const std::string& path : paths) ids.push_back(lockstep::AssetIdOf(path).Value);
    return ids;
}
PlayerCustomData StoredCustomData::ToData() const {
    PlayerCustomData data{{}, IdsOf(GOAPRootGUIDs), IdsOf(GOAPBbiGUIDs)};
    if (!graphId.empty()) data.graphId = graphId;
    return data;
}

LocalPlayData StoredPlayer::ToPlayer() const {
    return {roleId,      skinId,       level,          equips,       flag,        ToSim(v3),          botType,
            botStrength, cultivateIds, deathBoxSkinId, killEffectId, propSkinIds, customData.ToData()};
}

} // namespace client
