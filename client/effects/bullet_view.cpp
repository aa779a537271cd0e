#include "client/effects/bullet_view.h"

#include "client/bridge/entity_view_base.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/projectile.h"
#include "client/tables/battle_asset_config.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/render/line.h"
#include "engine/render/particles.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"

namespace client {

using namespace engine;

COMPONENT(BulletTrail, Component, Bullet, Trail, DelayActive, DelayDeactive, Animation)
COMPONENT(BulletView, SimViewCallbacks)

static constexpr int DeactivationDelay = 4; // frames

void BulletTrail::ClearTrails() {
    for (TrailRenderer* trail : Owner().AllBelow<TrailRenderer>(Which::All)) trail->Clear();
}
void BulletTrail::ClearBulletTrails() {
    if (!Bullet) return;
    for (TrailRenderer* trail : Bullet->AllBelow<TrailRenderer>(Which::All)) trail->Clear();
}

void BulletView::OnAwake() {
    for (ParticleSystem* system : Owner().AllBelow<ParticleSystem>(Which::All)) m_ParticleSystems.push_back(system);
}
void BulletView::OnEnable() {
    SimViewCallbacks::OnEnable();
    Init();
}
void BulletView::OnDisable() {
    SimViewCallbacks::OnDisable();
    Init();
}

// Also cancels the pending steps of the previous bullet.
void BulletView::Init() {
    m_StartPos = FinalPos = glm::vec3(0);
    m_TotalTime = m_CurTime = 0;
    m_DelayInvisible = m_DelayRecycle = 0;
    m_DelayDeactive = 0;
}

void BulletView::SetEntityView(EntityViewBase* view) {
    m_EntityView = view;
    if (!view) return;
    Init();
    CopyEntityView();
}
void BulletView::CopyEntityView() {
    if (!m_EntityView) return;
    Owner().SetWorldPosition(m_EntityView->Owner().WorldPosition());
    Owner().SetWorldRotation(m_EntityView->Owner().WorldRotation());
}

void BulletView::PlayParticles() {
    for (const auto& system : m_ParticleSystems)
        if (system) system->Play(false);
}
void BulletView::StopParticles() {
    auto stop = [](ParticleSystem& system) {
        system.Stop(false);
        system.Clear(false);
    };
    if (!BulletTrail) {
        for (const auto& system : m_ParticleSystems)
            if (system) stop(*system);
    } else if (BulletTrail->Bullet) {
        for (ParticleSystem* system : BulletTrail->Bullet->AllBelow<ParticleSystem>(Which::All)) stop(*system);
    }
}

void BulletView::ResolveBulletFinalPos() {
    m_StartPos = Owner().WorldPosition();
    m_CurTime = 0;
    m_TotalTime = BulletSpeed > 0 ? glm::distance(m_StartPos, FinalPos) / BulletSpeed : 0;
    if (m_TotalTime <= std::numeric_limits<float>::min()) OnArrivedFinalPos();
}
void BulletView::OnArrivedFinalPos() {
    Init();
    m_DelayInvisible = InvisibleTime;
    float fading = BattleAssetConfig::Instance().bulletDelayTime;
    if (BulletTrail && BulletTrail->Trail) fading = std::max(fading, BulletTrail->DelayDeactive);
    m_DelayRecycle = std::max(fading, 0.01f) + InvisibleTime;
}

void BulletView::OnFrame() {
    if (!VorlanTools::GetVorlanGame()) return End(); // the battle ended while it was visible
    SyncBulletView();
    CheckBulletInvisible();
    CheckRecycleItemRef();
    CheckDeactiveItemRef();
}
void BulletView::SyncBulletView() {
    if (m_EntityView || m_TotalTime <= 0) return;
    m_CurTime += Time::Delta();
    if (m_CurTime >= m_TotalTime) {
        Owner().SetWorldPosition(FinalPos);
        OnArrivedFinalPos();
    } else {
        Owner().SetWorldPosition(Lerp(m_StartPos, FinalPos, m_CurTime / m_TotalTime));
    }
}
void BulletView::CheckBulletInvisible() {
    if (m_DelayInvisible <= 0 || (m_DelayInvisible -= Time::Delta()) > 0) return;
    if (BulletTrail) {
        if (BulletTrail->Bullet) BulletTrail->Bullet->Scale = glm::vec3(0);
        if (BulletTrail->Animation) BulletTrail->Animation->SetEnabled(false);
    }
    StopParticles();
}
void BulletView::CheckRecycleItemRef() {
    if (m_DelayRecycle <= 0 || (m_DelayRecycle -= Time::Delta()) > 0) return;
    m_DelayRecycle = 0;
    if (BulletItemRef) {
        Projectile::RecycleBulletImmediate(BulletId, BulletItemRef, BulletPool::REF_IDLE);
        m_DelayDeactive = DeactivationDelay;
    }
    if (BulletTrail) BulletTrail->ClearBulletTrails();
}
void BulletView::CheckDeactiveItemRef() {
    if (m_DelayDeactive >= 1 && --m_DelayDeactive == 0) Owner().SetActive(false);
}

// Bullets must not fly on into the next battle.
void BulletView::OnGameDestroyed(SimGame&) { End(); }
void BulletView::End() {
    if (m_DelayDeactive < 1) Projectile::RecycleBulletImmediate(BulletId, BulletItemRef, BulletPool::REF_IDLE);
    m_EntityView = nullptr;
    Owner().SetActive(false);
}

} // namespace client
