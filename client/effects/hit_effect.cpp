#include "client/effects/hit_effect.h"

#include <array>

#include "client/effects/audio_manager.h"
#include "client/effects/effect_controller.h"
#include "client/effects/particle_controller.h"
#include "client/effects/preload_controller.h"
#include "client/tables/prop_asset_config.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"

namespace client {

using namespace engine;
using common::ObjectPoolItemType, common::Task;

COMPONENT(HitEffect, SimViewCallbacks)

static constexpr int MaxEffects = 4; // in each pool

static const bool AreHitsPreloaded = [] {
    PreloadController::Pools().PreloadHitEffect = [](int32_t id, int32_t count) {
        HitEffect::PreloadHitEffectAsync(id, count);
    };
    PreloadController::Pools().PreloadOutEffect = [](int32_t id, int32_t count) {
        HitEffect::PreloadOutEffectAsync(id, count);
    };
    return true;
}();

static const ModelAsset& AssetOf(int32_t bulletId, bool isHit) {
    const AssetBulletData& data = PropAssetConfig::Instance().GetAssetBulletData(bulletId);
    return isHit ? data.hitEffect : data.outEffect;
}

BulletPool* HitEffect::GetEffectPool(int32_t bulletId, bool isHit) {
    static auto& pools = common::PerGame<std::array<std::map<int32_t, std::unique_ptr<BulletPool>>, 2>>();
    if (const auto found = pools[isHit].find(bulletId); found != pools[isHit].end()) return found->second.get();
    if (!AssetOf(bulletId, isHit).IsSet()) return nullptr;
    std::unique_ptr<BulletPool>& pool = pools[isHit][bulletId];
    pool = std::make_unique<BulletPool>(-1, 2);
    pool->SetMaxCount(MaxEffects)
        .SetAsyncCtor([isHit](int32_t id) { return CreateEffectAsync(id, isHit); })
        .SetDispose([](const Ref<Object>& object, int32_t) {
            if (object) object->Destroy();
        });
    return pool.get();
}

Task<const Object*> HitEffect::GetEffectPrefabAsync(int32_t bulletId, bool isHit) {
    static auto& prefabs = common::PerGame<std::array<std::map<int32_t, AssetHandle>, 2>>();
    AssetHandle& stored = prefabs[isHit][bulletId];
    if (!stored.IsValid()) stored = StartLoad<Object>(AssetOf(bulletId, isHit).Path);
    const AssetHandle prefab = stored;
    if (!prefab.IsDone()) co_await prefab.GetTask();
    co_return prefab.Get<Object>();
}

Task<Ref<Object>> HitEffect::CreateEffectAsync(int32_t bulletId, bool isHit) {
    const Object* prefab = co_await GetEffectPrefabAsync(bulletId, isHit);
    if (!prefab) throw common::KeyNotFoundError("There is no effect \"" + AssetOf(bulletId, isHit).Path + "\".");
    Object& made = Instantiate(*prefab, &EffectController::ObjCache());
    made.SetActive(false);
    co_return &CheckHitEffect(made).Owner();
}

HitEffect& HitEffect::CheckHitEffect(Object& object) {
    HitEffect* effect = object.Get<HitEffect>();
    if (!effect) effect = &object.Add<HitEffect>();
    if (!std::exchange(effect->Init, true)) {
        effect->AudioSourceInfo = object.Get<client::AudioSourceInfo>();
        effect->ParticleController = object.GetBelow<client::ParticleController>(Which::All);
    }
    return *effect;
}

Task<> HitEffect::Create(int32_t bulletId, glm::vec3 position, bool isHit, glm::vec3 dir) {
    static const glm::quat alongX = FromAngles({0, -90, 0});
    BulletPool* pool = GetEffectPool(bulletId, isHit);
    if (!pool) co_return;
    const BulletPool::ItemRef item = co_await pool->GetItemRefAsync(bulletId, ObjectPoolItemType::Temporary, ValidTime);
    if (!item->Item) co_return;
    Object& object = *item->Item;
    HitEffect& effect = CheckHitEffect(object);
    object.SetWorldPosition(position);
    object.SetWorldRotation(IsSame(dir, glm::vec3(0)) ? glm::quat(1, 0, 0, 0) : LookAlong(dir) * alongX);
    object.SetActive(true);
    if (effect.AudioSourceInfo) AudioManager::Instance().PlaySound(*effect.AudioSourceInfo);
    if (!effect.ParticleController) {
        pool->RecycleItem(item, bulletId, ObjectPoolItemType::Temporary);
        throw common::InvalidOperationError(
            common::Format("Bullet[{0}] hit effect must have 'ParticleController' component", bulletId));
    }
    effect.ParticleController->StartPlayingParticle();
}

Task<> HitEffect::Preload(int32_t bulletId, int32_t count, bool isHit) {
    BulletPool* pool = GetEffectPool(bulletId, isHit);
    for (int32_t i = 0; pool && i < count; ++i) {
        const Ref<Object> made = co_await CreateEffectAsync(bulletId, isHit);
        if (pool->TryRecycleOutRangeItem(std::make_shared<BulletPool::ObjectPoolItemRef>(
                -1, BulletPool::REF_IDLE, made, ObjectPoolItemType::Temporary)))
            continue;
        made->Destroy(); // the pool is full
        break;
    }
}

void HitEffect::OnGameDestroyed(SimGame&) { Owner().SetActive(false); }

} // namespace client
