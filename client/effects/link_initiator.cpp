#include "client/effects/link_initiator.h"

#include "client/bridge/entity_view_pool.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "sim/model/frame.h"
#include "sim/model/turret.h"

namespace client {

using namespace engine;

COMPONENT(LinkInitiator, Component, root, InitiatorTarget, MountPoint, m_RotateOffset, m_LengthScale, isModel,
          usingModelPos, modelSizeFactor, model)
COMPONENT(ArrowController, Component, Source, Target, Arrow, m_Scale, m_Height)

void LinkInitiator::SetInitiatorTarget(EntityViewBase* view) {
    InitiatorTarget = view;
    m_targetEntity = view ? view->EntityHandle : lockstep::EntityHandle();
    m_firstTime = false;
}
void LinkInitiator::InitInitiator() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* turret = frame && m_EntityView ? frame->TryGet<sim::Turret>(m_EntityView->EntityHandle) : nullptr;
    if (!turret || !turret->Initiator) return;
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(turret->Initiator)) SetInitiatorTarget(view);
}

void LinkInitiator::OnEnable() {
    if (root && !m_EntityView) m_EntityView = root->GetAbove<EntityViewBase>();
    if (m_EntityView && !InitiatorTarget) InitInitiator();
    if (m_ParticleSystems.empty())
        for (auto* each : Owner().AllBelow<engine::ParticleSystem>(Which::All)) m_ParticleSystems.push_back(each);
    m_OriginScale = Owner().Scale;
    Updatelink();
}
void LinkInitiator::OnDisable() {
    Owner().Scale = m_OriginScale;
    InitiatorTarget = nullptr;
    m_EntityView = nullptr;
}

bool LinkInitiator::FindEnd(glm::vec3 from, glm::vec3& end) const {
    end = from;
    if (!InitiatorTarget) return true;
    end = InitiatorTarget->Owner().WorldPosition();
    if (MountPoint == sim::MountPoint::Default) return true;
    const auto* controller = InitiatorTarget->Owner().GetBelow<EffectController>();
    if (!controller) return false;
    const Object* point = MountPoint == sim::MountPoint::Top      ? controller->m_TopMountPoint.Get()
                          : MountPoint == sim::MountPoint::Middle ? controller->m_MiddleMountPoint.Get()
                                                                  : controller->m_BottomMountPoint.Get();
    if (point) end = point->WorldPosition();
    return point;
}

void LinkInitiator::Updatelink() {
    if (!m_EntityView) return;
    if (!InitiatorTarget) InitInitiator();
    if (InitiatorTarget) {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        const lockstep::EntityHandle shown = InitiatorTarget->EntityHandle;
        if (!frame || !frame->Exists(shown)) return;
        if (std::exchange(m_firstTime, false)) m_targetEntity = shown;
        if (shown != m_targetEntity) return; // the pooled view shows another entity by now
    }
    const glm::vec3 from = usingModelPos ? Owner().WorldPosition() : m_EntityView->Owner().WorldPosition();
    glm::vec3 end;
    if (!FindEnd(from, end)) return;
    if (!IsSame(from, end)) Owner().SetWorldRotation(LookAlong(end - from) * FromAngles(m_RotateOffset));
    Stretch(glm::distance(from, end));
}

void LinkInitiator::Stretch(float distance) {
    m_LifeTime = distance * m_LengthScale;
    if (isModel) {
        if (!model) return;
        model->Scale.z = distance * modelSizeFactor;
        model->Position.z = model->Scale.z / 2;
        return;
    }
    for (const auto& system : m_ParticleSystems) {
        if (!system) continue;
        for (engine::Particle& each : system->Particles) {
            each.RemainingLifetime = m_LifeTime - (each.StartLifetime - each.RemainingLifetime);
            each.StartLifetime = m_LifeTime;
        }
    }
}

void ArrowController::OnAwake() {
    if (Arrow) m_arrowRenderer = Arrow->GetBelow<Renderer>();
}
void ArrowController::SetScale(float length) {
    static const engine::PropertyId tiling = engine::Property("_BaseMap_ST");
    if (!m_arrowRenderer) return;
    Object& shown = m_arrowRenderer->Owner();
    shown.Scale = {length, m_Scale, shown.Scale.z};
    if (m_arrowRenderer->SharedMaterial().HasProperty(tiling))
        m_arrowRenderer->OwnMaterial().Values.Set(tiling, glm::vec4(length / m_Scale, 1, 0, 0));
}
void ArrowController::UpdateArrow() {
    if (!Source || !Target || !Arrow) return;
    const glm::vec3 from = Source->WorldPosition(), to = Target->WorldPosition(),
                    offset(to.x - from.x, to.y, to.z - from.z);
    SetScale(glm::length(offset));
    Arrow->SetWorldRotation(LookAlong(offset));
    Arrow->SetWorldPosition(from + offset * 0.5f + m_Height * WorldUp);
}

} // namespace client
