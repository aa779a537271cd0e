#include "client/effects/hearing.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"

namespace client::Hearing {

lockstep::EntityHandle Listener() { return CameraFollow::Followed(); }
bool IsListener(lockstep::EntityHandle entity) { return entity && entity == Listener(); }

void Play(const SoundAsset& sound) { engine::Audio::Play(sound.Path); }
void PlayAt(const SoundAsset& sound, glm::vec3 place, const engine::PlaySettings& how) {
    engine::Audio::PlayAt(sound.Path, place, how);
}
void PlayAt(const SoundAsset& sound, lockstep::EntityHandle entity) {
    if (IsListener(entity)) return Play(sound);
    if (const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity))
        PlayAt(sound, view->Owner().WorldPosition());
}

} // namespace client::Hearing
