#include "client/effects/electric_arc_weapon.h"

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/effects/particle_controller.h"
#include "client/framework/engine_object_extend.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/particles.h"
#include "engine/scene/maths.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

COMPONENT(ElectricArcWeapon, Component, m_ElectricArcs, m_ElectricHit, m_ElectricHitAudio, m_UsePos, m_TargetPos,
          m_OffsetPos, m_NoTargetRandom, m_ElectricArcTime, m_PosCorrect, m_ScaleCorrect)

EntityHandle ElectricArcWeapon::Holder() const {
    const auto* view = Owner().GetAbove<EntityViewBase>();
    return view ? view->EntityHandle : EntityHandle();
}

void ElectricArcWeapon::OnStart() {
    for (const auto& each : m_ElectricArcs) {
        if (!each) continue;
        Arc& arc = m_arcs.emplace_back(Arc{each, each->Scale, each->GetBelow<ParticleController>(Which::All), {}});
        for (auto* sparks : each->AllBelow<engine::ParticleSystem>(Which::All)) arc.Sparks.push_back(sparks);
    }
    lockstep::SimEventDispatcher::Subscribe<sim::EventOtherAttackEvent>(this, [this](sim::EventOtherAttackEvent& e) {
        if (e.Source && e.Source == Holder()) Fire(e.Target);
    });
    lockstep::SimEventDispatcher::Subscribe<sim::EventConsumeBullet>(this, [this](sim::EventConsumeBullet& e) {
        if (!m_target && e.Entity && e.Entity == Holder()) Fire({});
    });
}
void ElectricArcWeapon::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
void ElectricArcWeapon::OnEnable() {
    Show(false);
    SetShown(m_ElectricHit, false);
}

void ElectricArcWeapon::Show(bool isShown) {
    m_startTime = isShown ? Time::Now() : 0;
    if (!isShown) m_target = {};
    for (const auto& each : m_ElectricArcs) SetShown(each, isShown);
}

glm::vec3 ElectricArcWeapon::TargetPos(EntityHandle target) const {
    if (m_UsePos) return m_TargetPos;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (const auto* pose = frame ? frame->TryGet<lockstep::Pose3D>(target) : nullptr) {
        const glm::vec3 at = ToScene(pose->Position);
        return {at.x + m_jitter.x, Owner().WorldPosition().y + m_jitter.y, at.z + m_jitter.z};
    }
    if (target) return m_TargetPos; // its last position
    if (!m_NoTargetRandom) return glm::vec3(0);
    const auto* view = Owner().GetAbove<EntityViewBase>();
    const Object& holder = view ? view->Owner() : Owner();
    return holder.WorldPosition() + holder.Up() * 1.1f +
           FromAngles({0, m_randomAngle, 0}) * holder.Forward() * m_randomLength;
}

void ElectricArcWeapon::Fire(EntityHandle target) {
    if (IsShown()) Hit();
    m_randomAngle = Random::Range(-10.f, 10.f);
    m_randomLength = Random::Range(4.5f, 5.5f);
    m_jitter = Random::OnSphere() * 0.2f;
    const glm::vec3 end = TargetPos(target);
    if (!m_NoTargetRandom && (!target || IsSame(end, glm::vec3(0)))) return;
    m_TargetPos = end;
    Show(true);
    m_target = target;
    for (const Arc& arc : m_arcs)
        if (arc.Particles) arc.Particles->PlayOnce();
}

void ElectricArcWeapon::Hit() {
    if (m_ElectricHit) {
        SetShown(m_ElectricHit, true);
        if (auto* particles = m_ElectricHit->GetBelow<ParticleController>(Which::All)) particles->PlayOnce();
    }
    if (m_ElectricHitAudio) AudioManager::Instance().PlaySound(*m_ElectricHitAudio);
    Show(false);
}

void ElectricArcWeapon::OnLateFrame() {
    static const glm::quat along = FromAngles({-90, -45, -45});
    if (!IsShown()) return;
    m_TargetPos = TargetPos(m_target);
    if (m_ElectricHit) m_ElectricHit->SetWorldPosition(m_TargetPos);
    if (Time::Now() - m_startTime > m_ElectricArcTime) return Hit();
    const auto* view = Owner().GetAbove<EntityViewBase>();
    const glm::vec3 origin =
        Owner().WorldPosition() + LookAlong((view ? view->Owner() : Owner()).Forward()) * m_OffsetPos;
    const glm::vec3 offset = m_TargetPos - origin;
    for (const Arc& arc : m_arcs) {
        if (!arc.Place) continue;
        arc.Place->SetWorldPosition(origin + offset * Clamp01(m_PosCorrect));
        arc.Place->SetWorldRotation(LookAlong(offset) * along);
        const float length = glm::length(offset) * m_ScaleCorrect;
        arc.Place->Scale = {length, arc.Scale.y, arc.Scale.z};
        for (const auto& sparks : arc.Sparks)
            if (sparks) sparks->lengthScale = length;
    }
}

} // namespace client
