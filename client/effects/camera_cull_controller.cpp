#include "client/effects/camera_cull_controller.h"

#include <algorithm>

#include "engine/reflect/register.h"

namespace client {

COMPONENT(CameraCullController, engine::Component, cullDistance)

void CameraCullController::Init(engine::Camera& camera) {
    m_camera = &camera;
    Owner().SetActive(true);
    m_group = std::make_unique<engine::CullingGroup>();
    m_group->TargetCamera = &camera;
    m_group->Bands = cullDistance;
    m_group->OnChange = [this](int index, bool isVisible) { OnStateChanged(index, isVisible); };
    UpdateCull();
}

void CameraCullController::UpdateCull() {
    if (!m_camera || !m_group) return;
    m_bounds.clear();
    for (const CullInfo& info : m_targets)
        m_bounds.emplace_back(info.transform ? info.transform->WorldPosition() : glm::vec3(0), info.radius);
    m_group->SetSpheres(m_bounds);
}

void CameraCullController::OnFrame() {
    if (!m_camera || !m_group) return;
    if (m_updateFrame++ % 10 == 0 && m_targets.size() != m_targetsCount) {
        UpdateCull();
        m_targetsCount = m_bounds.size();
    }
    for (size_t i = 0; i < std::min(m_bounds.size(), m_targets.size()); ++i)
        if (const Object* target = m_targets[i].transform.Get())
            m_bounds[i] = glm::vec4(target->WorldPosition(), m_targets[i].radius);
    m_group->ReferencePoint = m_camera->Eye();
    m_group->Update();
}

void CameraCullController::RegisterCulling(const CullInfo& info, bool update) {
    if (!m_camera || std::find(m_targets.begin(), m_targets.end(), info) != m_targets.end()) return;
    m_targets.push_back(info);
    if (update) UpdateCull();
}

void CameraCullController::UnregisterCulling(const CullInfo& info, bool update) {
    auto found = std::find(m_targets.begin(), m_targets.end(), info);
    if (!m_camera || found == m_targets.end()) return;
    m_targets.erase(found);
    if (update) UpdateCull();
}

void CameraCullController::OnStateChanged(int index, bool isVisible) {
    if (!m_camera || size_t(index) >= m_targets.size()) return;
    Object* target = m_targets[size_t(index)].transform.Get();
    if (target && target->IsActive() != isVisible) target->SetActive(isVisible);
}

void CameraCullController::ClearCameraCull() {
    m_group.reset();
    m_bounds.clear();
}

} // namespace client
