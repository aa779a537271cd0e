#include "client/effects/ui_camera_control.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "engine/scene/layers.h"
#include "engine/script/bind.h"
#include "engine/ui/lens.h"

namespace client {

using namespace engine;

COMPONENT(UICameraControl, Component, mPosition, mAngles, mFieldOfView)
SCRIPT_TYPE(UICameraControl)
    .Functions(SCRIPT_MEMBERS(UICameraControl, SetPerspective, SetOnlyPerspective, SetUiCameraPosition,
                              SetUiCameraAngles, SetUiCameraFieldOfView, PlayOpenBoxAnimation));

// The camera's pose for the flat UI.
static constexpr glm::vec3 FlatPosition{1000, 1000, 0}, FlatAngles{0};

void UICameraControl::OnAwake() {
    Instance = this;
    m_uiCamera = Owner().Get<Camera>();
    m_uiLayerMask = Layers::Mask(Layers::Number("UI"));
    m_defaultLayerMask = Layers::Mask(Layers::Number("Default"));
    SetPerspective(false);
}
void UICameraControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
    Interface::SetLens(glm::mat3(1));
}

// The plane fills the screen, wherever the camera is now.
void UICameraControl::PlacePlane() {
    constexpr float Distance = 10;
    const float high = Distance * std::tan(glm::radians(m_uiCamera->fieldOfView) / 2);
    m_plane = Owner().World() * glm::translate(glm::mat4(1), {0, 0, Distance}) *
              glm::scale(glm::mat4(1), {high * m_uiCamera->Aspect(), high, 1});
}
void UICameraControl::OnLateFrame() {
    if (m_uiCamera->orthographic) return Interface::SetLens(glm::mat3(1));
    const glm::mat4 seen = m_uiCamera->ViewProjection() * m_plane;
    const auto flat = [&](int column) { return glm::vec3(seen[column].x, seen[column].y, seen[column].w); };
    Interface::SetLens({flat(0), flat(1), flat(3)});
}

Camera& UICameraControl::UiCamera() { return *Instance->m_uiCamera; }

void UICameraControl::ToGame() { IsInGame = true; }
void UICameraControl::ToOther() { IsInGame = false; }

void UICameraControl::SetOnlyPerspective(bool isOn) {
    if (!Instance) return;
    UiCamera().orthographic = !isOn;
    if (isOn) Instance->PlacePlane();
}

void UICameraControl::SetPerspective(bool isOn) {
    if (!Instance) return;
    Camera& camera = UiCamera();
    camera.CullingMask = Instance->m_uiLayerMask | (isOn ? Instance->m_defaultLayerMask : 0);
    camera.rendererIndex = isOn ? 0 : 1;
    if (isOn) camera.fieldOfView = Instance->mFieldOfView;
    Instance->Owner().Position = isOn ? Instance->mPosition : FlatPosition;
    Instance->Owner().SetAngles(isOn ? Instance->mAngles : FlatAngles);
    SetOnlyPerspective(isOn);
}

void UICameraControl::SetUiCameraPosition(float x, float y, float z) {
    if (Instance) Instance->Owner().Position = {x, y, z};
}
void UICameraControl::SetUiCameraAngles(float x, float y, float z) {
    if (Instance) Instance->Owner().SetAngles({x, y, z});
}
void UICameraControl::SetUiCameraFieldOfView(float degrees) {
    if (Instance) UiCamera().fieldOfView = degrees;
}
void UICameraControl::PlayOpenBoxAnimation() {
    if (auto* animation = Instance ? Instance->Owner().Get<Animation>() : nullptr) animation->Play();
}

} // namespace client
