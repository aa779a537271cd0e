#include "client/effects/projectile.h"

#include <charconv>
#include <cmath>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/hit_effect.h"
#include "client/effects/particle_controller.h"
#include "client/effects/preload_controller.h"
#include "client/framework/content_ticks.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "common/lifetimes.h"
#include "engine/animation/animation.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using common::ObjectPoolItemType, common::Task;

COMPONENT(Projectile, SimViewCallbacks, factor)

static constexpr int MaxBullets = 16;       // in each pool
static constexpr int32_t LoadLease = 10000; // ms that a bullet is reserved for its view while it loads
static constexpr double DueNow = 1e-9;      // due already, while 0 would mean not due

static const bool AreProjectilesPreloaded = [] {
    PreloadController::Pools().PreloadBullet = [](int32_t id, int32_t count) {
        Projectile::PreloadBulletAsync(id, count);
    };
    return true;
}();

// --- The pools

int32_t Projectile::GetBulletId(const sim::Bullet& bullet) {
    int32_t id = bullet.BulletId;
    if (!bullet.IsNodeCreate) id = PropSkinAssetConfig::GetPropSkinAssetData(id).bulletId;
    const std::vector<int32_t>& looks = PropAssetConfig::Instance().GetAssetBulletData(id).aimInfo;
    for (size_t i = 0; looks.size() % 2 == 0 && i < looks.size() && bullet.AimTime >= looks[i]; i += 2)
        id = looks[i + 1];
    return id;
}

Object& Projectile::BulletObjCache() {
    static Ref<Object> cache;
    if (!cache) cache = &PoolRoot("ObjBulletCaches");
    return *cache;
}

BulletPool& Projectile::GetBulletPool(int32_t bulletId) {
    static auto& pools = common::PerGame<std::map<int32_t, std::unique_ptr<BulletPool>>>();
    std::unique_ptr<BulletPool>& pool = pools[bulletId];
    if (!pool) {
        pool = std::make_unique<BulletPool>(-1, 2);
        pool->SetMaxCount(MaxBullets).SetAsyncCtor(&CreateBullet).SetDispose(&DestoryBullet);
    }
    return *pool;
}

Task<const Object*> Projectile::GetBulletPrefabAsync(int32_t bulletId) {
    static auto& prefabs = common::PerGame<std::map<int32_t, AssetHandle>>();
    AssetHandle& stored = prefabs[bulletId];
    if (!stored.IsValid()) {
        const ModelAsset& asset = PropAssetConfig::Instance().GetAssetBulletData(bulletId).bulletEffect;
        if (!asset.IsSet()) co_return nullptr;
        stored = StartLoad<Object>(asset.Path);
    }
    const AssetHandle prefab = stored;
    if (!prefab.IsDone()) co_await prefab.GetTask();
    co_return prefab.Get<Object>();
}

Task<Ref<Object>> Projectile::CreateBullet(int32_t bulletId) {
    const Object* prefab = co_await GetBulletPrefabAsync(bulletId);
    if (!prefab) co_return Ref<Object>();
    Object& made = Instantiate(*prefab, &BulletObjCache());
    made.SetActive(false);
    co_return &made;
}
void Projectile::DestoryBullet(const Ref<Object>& object, int32_t) {
    if (object) object->Destroy();
}

Task<> Projectile::PreloadBulletAsync(int32_t bulletId, int32_t count) {
    BulletPool& pool = GetBulletPool(bulletId);
    for (int32_t i = 0; i < count; ++i) {
        const Ref<Object> made = co_await CreateBullet(bulletId);
        if (!made) co_return;
        if (pool.TryRecycleOutRangeItem(std::make_shared<BulletPool::ObjectPoolItemRef>(-1, BulletPool::REF_IDLE, made,
                                                                                        ObjectPoolItemType::Temporary)))
            continue;
        made->Destroy(); // the pool is full
        break;
    }
}

int32_t Projectile::GetBulletLiveTime(const sim::Bullet& bullet, const BulletTrail* trail) {
    const float speed = ToFloat(bullet.Speed);
    const float flight = speed > 0 ? ToFloat(bullet.Range) / speed / ContentTicks * 1000 : 20;
    float delay = BattleAssetConfig::Instance().bulletDelayTime;
    if (trail && trail->Trail) delay = std::max(trail->DelayDeactive, delay) + trail->DelayActive;
    return int32_t(std::ceil(flight + (delay + BulletView::InvisibleTime) * 1000)) + 300;
}

void Projectile::RecycleBulletImmediate(int32_t bulletId, const BulletPool::ItemRef& item, int32_t delay) {
    if (bulletId && item) GetBulletPool(bulletId).RecycleItem(item, bulletId, ObjectPoolItemType::Temporary, delay);
}
Task<> Projectile::RecycleBulletAsync(int32_t bulletId, BulletPool::ItemRef item, int32_t delay) {
    co_await common::Delay(delay);
    RecycleBulletImmediate(bulletId, item, BulletPool::REF_IDLE);
}

// --- One bullet

void Projectile::OnAwake() { _mEntityView = Owner().GetAbove<EntityViewBase>(); }
void Projectile::OnEnable() {
    SimViewCallbacks::OnEnable();
    lockstep::SimEventDispatcher::Subscribe<sim::EventBulletEvent>(
        this, [this](sim::EventBulletEvent& event) { OnEntityEvent(event); });
    CheckEntity();
}
void Projectile::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::Unsubscribe<sim::EventBulletEvent>(this); // a view in the pool needs no events
    Detach();
    m_entity = {};
}

void Projectile::OnUpdateView(sim::Frame&) {
    CheckEntity();
    if (m_BulletView && m_BulletView->EntityView() == _mEntityView.Get()) m_BulletView->CopyEntityView();
    CheckPlayEffect();
}

// The view comes from a pool and shows one bullet after another. It is assigned only after the bullet's first event.
void Projectile::CheckEntity() {
    if (!_mEntityView || _mEntityView->EntityHandle == m_entity) return;
    Detach();
    m_entity = _mEntityView->EntityHandle;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (const auto* bullet = frame ? frame->TryGet<sim::Bullet>(m_entity) : nullptr) OnEntityAdd(*bullet);
}

void Projectile::OnEntityEvent(const sim::EventBulletEvent& event) {
    if (!m_entity || event.Entity != m_entity) return;
    if (event.IsAdd)
        OnEntityAdd(event.Bullet);
    else
        OnEntityRemove(event);
}

ComponentTask<> Projectile::OnEntityAdd(sim::Bullet bullet) {
    if (!_mCurBulletId) {
        const int32_t id = _mCurBulletId = GetBulletId(bullet);
        const lockstep::EntityHandle entity = m_entity;
        const BulletPool::ItemRef item =
            co_await GetBulletPool(id).GetItemRefAsync(id, ObjectPoolItemType::Temporary, LoadLease);
        if (m_entity != entity || _mCurBulletId != id) { // the bullet ended while this was loading
            RecycleBulletImmediate(id, item, BulletPool::REF_IDLE);
            co_return;
        }
        _mCurBulletEffectRef = item;
        _mCurBulletEffect = item->Item;
    }
    if (_mCurBulletEffect) {
        Object& effect = *_mCurBulletEffect;
        effect.SetActive(false);
        _mCurBulletTrail = effect.Get<BulletTrail>();
        _mCurBulletEffectRef->UpdateValid(GetBulletLiveTime(bullet, _mCurBulletTrail.Get()));
        m_BulletView = effect.Get<BulletView>();
        if (!m_BulletView) m_BulletView = &effect.Add<BulletView>();
        m_BulletView->BulletId = _mCurBulletId;
        m_BulletView->BulletSpeed = ToFloat(bullet.Speed) * ContentTicks;
        m_BulletView->BulletItemRef = _mCurBulletEffectRef;
        m_BulletView->BulletTrail = _mCurBulletTrail;
        m_BulletView->SetEntityView(_mEntityView.Get());
        m_BulletView->PlayParticles();
    }
    if (_mCurBulletTrail) _mCurBulletTrail->ClearTrails();
    _mCurEffectTime = std::max(DueNow, Time::Now() + (_mCurBulletTrail ? _mCurBulletTrail->DelayActive : 0));
}

void Projectile::CheckPlayEffect() {
    if (_mCurEffectTime <= 0 || Time::Now() < _mCurEffectTime || !_mCurBulletEffect) return;
    _mCurEffectTime = 0;
    if (_mCurBulletTrail) {
        if (_mCurBulletTrail->Bullet) _mCurBulletTrail->Bullet->Scale = glm::vec3(1);
        if (_mCurBulletTrail->Animation) _mCurBulletTrail->Animation->SetEnabled(true);
    }
    _mCurBulletEffect->Scale = glm::vec3(1);
    _mCurBulletEffect->SetActive(true);
    for (ParticleController* controller : Owner().AllBelow<ParticleController>(Which::All)) controller->PlayOnce();
}

void Projectile::OnEntityRemove(const sim::EventBulletEvent& event) {
    const sim::Bullet& bullet = event.Bullet;
    glm::vec3 end = ToScene(event.Position);
    const EntityViewBase* other = event.Other ? EntityViewUpdaterPool::ViewOf(event.Other) : nullptr;
    if (other) {
        const glm::vec3 at = other->Owner().WorldPosition();
        end = Lerp(end, {at.x, end.y, at.z}, factor);
    }
    _mEntityView->Owner().SetWorldPosition(end);
    const glm::vec2 direction = ToScene(bullet.MoveDirection);
    HitEffect::Create(GetBulletId(bullet), end, bullet.RemoveType == sim::ProjectileRemoveType::Hit,
                      Normalized(glm::vec3(direction.x, 0, direction.y)));
    if (!m_BulletView) return;
    m_BulletView->FinalPos = end;
    m_BulletView->BulletSpeed = ToFloat(bullet.Speed) * ContentTicks;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(m_entity)) Detach(); // else CheckEntity or OnDisable calls it later
}

void Projectile::Detach() {
    const Ref<BulletView> view = m_BulletView;
    const bool isOurs = view && view->EntityView() && view->EntityView() == _mEntityView.Get();
    if (isOurs) {
        const glm::vec3 end = view->FinalPos == glm::vec3(0) ? view->Owner().WorldPosition() : view->FinalPos;
        if (_mCurEffectTime > 0) { // the bullet ended before it was visible
            _mCurEffectTime = DueNow;
            CheckPlayEffect();
        }
        view->FinalPos = end;
        view->SetEntityView(nullptr);
        view->ResolveBulletFinalPos();
    }
    ClearBullet();
}
void Projectile::ClearBullet() {
    _mCurBulletId = 0;
    _mCurBulletEffectRef = nullptr;
    _mCurBulletEffect = nullptr;
    _mCurBulletTrail = nullptr;
    m_BulletView = nullptr;
    _mCurEffectTime = 0;
}

} // namespace client
