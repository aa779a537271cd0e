#include "client/tables/battle_sound_config.h"

#include <algorithm>

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(BattleSoundConfig)

const SoundAsset& BattleSoundConfig::GetPick(sim::PropType type) const {
    const auto found = std::ranges::find(picks, type, &PickSound::type);
    return found == picks.end() ? pickOther : found->sound;
}
const SoundAsset& BattleSoundConfig::GetKill(int32_t number) const {
    if (kills.empty()) return EmptyRow<SoundAsset>();
    return kills[size_t(std::clamp(number, 1, int32_t(kills.size())) - 1)];
}
const SoundAsset* BattleSoundConfig::FindVoice(int32_t npcId) const {
    const auto found = std::ranges::find(monsters, npcId, &MonsterVoice::id);
    return found == monsters.end() ? nullptr : &found->sound;
}

} // namespace client
