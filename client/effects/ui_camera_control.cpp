#include "client/effects/ui_camera_control.h"

#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "engine/scene/layers.h"

namespace client {

COMPONENT(UICameraControl, Component, mPosition, mAngles, mFieldOfView)

// Where it stands for the flat interface.
static constexpr glm::vec3 FlatPosition{1000, 1000, 0}, FlatAngles{0};

void UICameraControl::OnAwake() {
    Instance = this;
    m_uiCamera = Owner().Get<Camera>();
    m_uiLayerMask = Layers::Mask(Layers::Number("UI"));
    m_defaultLayerMask = Layers::Mask(Layers::Number("Default"));
}

Camera& UICameraControl::UiCamera() { return *Instance->m_uiCamera; }

void UICameraControl::ToGame() { IsInGame = true; }
void UICameraControl::ToOther() { IsInGame = false; }

void UICameraControl::SetOnlyPerspective(bool isOn) {
    if (Instance) UiCamera().orthographic = !isOn;
}

void UICameraControl::SetPerspective(bool isOn) {
    if (!Instance) return;
    SetOnlyPerspective(isOn);
    Camera& camera = UiCamera();
    camera.CullingMask = Instance->m_uiLayerMask | (isOn ? Instance->m_defaultLayerMask : 0);
    camera.rendererIndex = isOn ? 0 : 1;
    if (isOn) camera.fieldOfView = Instance->mFieldOfView;
    Instance->Owner().Position = isOn ? Instance->mPosition : FlatPosition;
    Instance->Owner().SetAngles(isOn ? Instance->mAngles : FlatAngles);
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
