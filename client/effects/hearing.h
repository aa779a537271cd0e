#pragma once
#include "client/tables/battle_sound_config.h"
#include "engine/audio/audio.h"
#include "lockstep/frame/handles.h"

// What the parts of a battle's sound share: who listens, and from where a sound comes.
namespace client::Hearing {

inline const BattleSoundConfig& Sounds() { return BattleSoundConfig::Instance(); }

lockstep::EntityHandle Listener(); // whom the camera follows
bool IsListener(lockstep::EntityHandle entity);

void Play(const SoundAsset& sound); // everywhere
void PlayAt(const SoundAsset& sound, glm::vec3 place, const engine::PlaySettings& how = {.IsOwn = false});
// From where somebody stands; the listener's own sounds are everywhere and come first.
void PlayAt(const SoundAsset& sound, lockstep::EntityHandle entity);

} // namespace client::Hearing
