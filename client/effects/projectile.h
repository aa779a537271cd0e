#pragma once
#include "client/effects/bullet_view.h"
#include "common/task.h"
#include "engine/scene/component_task.h"
#include "lockstep/frame/handles.h"

// Component below a bullet's entity view: takes the object that shows the bullet from a pool, and plays the hit effect
// where it ends. The prop table selects the object by the weapon's skin and the time of aiming.
namespace sim {
struct Bullet;
class EventBulletEvent;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

struct AssetBulletData;

class Projectile : public SimViewCallbacks {
  public:
    float factor = 0.25f; // fraction of the distance by which a hit is moved towards its target

    static int32_t GetBulletId(const sim::Bullet& bullet);
    static BulletPool& GetBulletPool(int32_t bulletId);
    static common::Task<const Object*> GetBulletPrefabAsync(int32_t bulletId); // null: it has none
    static common::Task<Ref<Object>> CreateBullet(int32_t bulletId);
    static void DestoryBullet(const Ref<Object>& object, int32_t bulletId);
    static common::Task<> PreloadBulletAsync(int32_t bulletId, int32_t count);
    static int32_t GetBulletLiveTime(const sim::Bullet& bullet, const BulletTrail* trail); // ms
    static void RecycleBulletImmediate(int32_t bulletId, const BulletPool::ItemRef& item, int32_t delay);
    static common::Task<> RecycleBulletAsync(int32_t bulletId, BulletPool::ItemRef item, int32_t delay); // ms
    static Object& BulletObjCache();

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void CheckEntity();
    void OnEntityEvent(const sim::EventBulletEvent& event);
    engine::ComponentTask<> OnEntityAdd(sim::Bullet bullet);
    void OnEntityRemove(const sim::EventBulletEvent& event);
    void CheckPlayEffect();
    void Detach(); // the bullet's object flies on by itself
    void ClearBullet();

    Ref<EntityViewBase> _mEntityView;
    lockstep::EntityHandle m_entity; // the bullet that is shown
    Ref<BulletView> m_BulletView;
    BulletPool::ItemRef _mCurBulletEffectRef;
    Ref<Object> _mCurBulletEffect;
    Ref<BulletTrail> _mCurBulletTrail;
    double _mCurEffectTime = 0; // when the effect starts; 0: it isn't due
    int32_t _mCurBulletId = 0;  // 0: none
};

} // namespace client
