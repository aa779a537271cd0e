#pragma once
#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/pool_base.h"
#include "engine/reflect/class_info.h"

// The visible part of a shot: an object from a pool that follows its bullet's view, then moves on by itself to where
// the bullet ended, fades and returns to the pool.
namespace engine {
class Animation;
struct ParticleSystem;
struct TrailRenderer;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

using BulletPool = common::ObjectPoolInst<Ref<Object>, int32_t>; // objects for one bullet id of the prop table

// The parts of a bullet's object.
struct BulletTrail : engine::Component {
    Ref<Object> Bullet;
    Ref<Object> Trail;          // none: no trail
    float DelayActive = 0.1f;   // s from the shot until the bullet is visible
    float DelayDeactive = 0.1f; // s until the trail has faded
    Ref<engine::Animation> Animation;

    void ClearTrails();
    void ClearBulletTrails();
};

class BulletView : public SimViewCallbacks {
  public:
    static constexpr float InvisibleTime = 0.04f; // s from the arrival until the bullet is hidden

    int32_t BulletId = 0;
    float BulletSpeed = 0; // units per second
    glm::vec3 FinalPos{0};
    BulletPool::ItemRef BulletItemRef;
    Ref<client::BulletTrail> BulletTrail;

    EntityViewBase* EntityView() const { return m_EntityView.Get(); } // null: the bullet's entity is gone
    void SetEntityView(EntityViewBase* view);
    void CopyEntityView();
    void Init();
    void ResolveBulletFinalPos(); // starts the rest of the flight, from the current position
    void OnArrivedFinalPos();
    void PlayParticles();
    void StopParticles();

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;
    void OnGameDestroyed(SimGame& game) override;

  private:
    void End(); // hides and recycles the object at once, when the battle ends
    void SyncBulletView();
    void CheckBulletInvisible();
    void CheckRecycleItemRef();
    void CheckDeactiveItemRef();

    Ref<EntityViewBase> m_EntityView;
    glm::vec3 m_StartPos{0};
    float m_TotalTime = 0, m_CurTime = 0;
    float m_DelayInvisible = 0, m_DelayRecycle = 0; // s
    int m_DelayDeactive = 0;                        // frames
    std::vector<Ref<engine::ParticleSystem>> m_ParticleSystems;
};

} // namespace client
