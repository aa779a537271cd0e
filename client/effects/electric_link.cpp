#include "client/effects/electric_link.h"

#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/maths.h"

namespace client {

using namespace engine;

COMPONENT(ElectricLink, Component, m_Self, m_Target, m_PosCorrect, m_ScaleCorrect)

void ElectricLink::SetElectricPos(float value) {
    static const PropertyId electricPos = Property("_ElectricPos");
    auto* renderer = Owner().GetBelow<Renderer>(Which::All);
    if (renderer && renderer->SharedMaterial().HasProperty(electricPos))
        renderer->OwnMaterial().Values.Set(electricPos, value);
}

void ElectricLink::OnEnable() {
    m_OriginScale = Owner().Scale;
    SetElectricPos(0);
}
void ElectricLink::OnLateFrame() {
    if (!m_Self || !m_Target) return;
    static const glm::quat along = FromAngles({90, 90, 0});
    const glm::vec3 from = m_Self->WorldPosition(), offset = m_Target->WorldPosition() - from;
    Owner().SetWorldPosition(from + offset * Clamp01(m_PosCorrect));
    Owner().SetWorldRotation(LookAlong(offset) * along);
    Owner().Scale = {glm::length(offset) * m_ScaleCorrect, m_OriginScale.y, m_OriginScale.z};
    SetElectricPos(0.5f);
}

} // namespace client
