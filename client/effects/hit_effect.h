#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/bullet_view.h"
#include "common/task.h"

// The effect at the end of a bullet's path: one for a hit, another one for the end of its range. Each kind of bullet
// has its own, from pools.
namespace client {

using engine::Object, engine::Ref;

class AudioSourceInfo;
class ParticleController;

class HitEffect : public SimViewCallbacks {
  public:
    static constexpr int32_t ValidTime = 1000; // ms that an effect plays

    // The effect's X axis points along `dir`.
    static common::Task<> Create(int32_t bulletId, glm::vec3 position, bool isHit, glm::vec3 dir);
    static common::Task<> PreloadHitEffectAsync(int32_t bulletId, int32_t count) { return Preload(bulletId, count, 1); }
    static common::Task<> PreloadOutEffectAsync(int32_t bulletId, int32_t count) { return Preload(bulletId, count, 0); }
    static BulletPool* GetEffectPool(int32_t bulletId, bool isHit); // null: it has no such effect

    void OnGameDestroyed(SimGame& game) override;

  private:
    static common::Task<> Preload(int32_t bulletId, int32_t count, bool isHit);
    static common::Task<const Object*> GetEffectPrefabAsync(int32_t bulletId, bool isHit);
    static common::Task<Ref<Object>> CreateEffectAsync(int32_t bulletId, bool isHit);
    static HitEffect& CheckHitEffect(Object& object);

    Ref<client::AudioSourceInfo> AudioSourceInfo;
    Ref<client::ParticleController> ParticleController;
    bool Init = false; // both components were searched
};

} // namespace client
