#include "client/effects/camera_cull.h"

#include "client/bridge/world_camera.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"

namespace client {

using namespace engine;

COMPONENT(CameraCull, Component, radius, transform)
COMPONENT(PerspectiveCorrect, Component)

Camera* CameraCull::MainCamera() {
    if (!m_mainCamera) m_mainCamera = WorldCamera.Get();
    return m_mainCamera.Get();
}

void CameraCull::OnAwake() {
    m_cullInfo = {radius, transform ? transform : Ref<Object>(&Owner())};
    Register();
}

void CameraCull::OnFrame() { Register(); }

// Retried in each frame until the battle's camera exists.
void CameraCull::Register() {
    if (!m_isRegister) m_isRegister = CameraExtensions::RegisterCulling(MainCamera(), m_cullInfo, false);
}

void CameraCull::UnregisterCulling() { CameraExtensions::UnregisterCulling(MainCamera(), m_cullInfo, false); }

static CameraCullController* ControllerOf(Camera* camera) {
    return camera ? camera->Owner().GetBelow<CameraCullController>() : nullptr;
}
bool CameraExtensions::RegisterCulling(Camera* camera, const CullInfo& info, bool update) {
    CameraCullController* controller = ControllerOf(camera);
    if (controller) controller->RegisterCulling(info, update);
    return controller;
}
bool CameraExtensions::UnregisterCulling(Camera* camera, const CullInfo& info, bool update) {
    CameraCullController* controller = ControllerOf(camera);
    if (controller) controller->UnregisterCulling(info, update);
    return controller;
}

void PerspectiveCorrect::OnLateFrame() {
    const Camera* camera = WorldCamera.Get();
    if (!camera || !Owner().Parent()) return;
    const glm::vec3 direction = Normalized(Owner().Parent()->WorldPosition() - camera->Eye());
    Owner().Position = {-glm::dot(direction, camera->Right()) * camera->Aspect(), 0, 0};
}

} // namespace client
