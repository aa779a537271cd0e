#include "client/effects/graphics_controller.h"

#include <algorithm>

#include "client/bridge/duv_fov.h"
#include "client/bridge/world_camera.h"
#include "client/framework/ui_manager.h"
#include "common/log.h"
#include "engine/render/pipeline.h"

namespace client {

using engine::Camera, engine::CameraRole, engine::Pipeline;

Camera* GraphicsController::MainCamera() { return WorldCamera.Get(); }
Camera* GraphicsController::UICamera() {
    const engine::Object* object = UIManager::Instance().UICameraObj();
    return object ? object->Get<Camera>() : nullptr; // null: there is no interface
}

void GraphicsController::SetRenderType(CameraRenderType type) {
    m_renderType = type;
    const bool hasMain = uint8_t(type) & uint8_t(CameraRenderType::Main);
    const bool hasUI = uint8_t(type) & uint8_t(CameraRenderType::UI);
    Camera *main = MainCamera(), *ui = UICamera();
    if (main) main->SetEnabled(hasMain);
    if (!ui) return;
    ui->SetEnabled(hasUI);
    ui->role = hasMain ? CameraRole::Overlay : CameraRole::Base;
    if (!main || !hasUI) return;
    const auto isUI = [ui](const engine::Ref<Camera>& each) { return each == ui; };
    if (!hasMain)
        std::erase_if(main->stack, isUI);
    else if (std::ranges::none_of(main->stack, isUI))
        main->stack.push_back(ui);
}

void GraphicsController::SetRenderScale(float scale) {
    m_renderScale = scale;
    if (Pipeline::Main) Pipeline::Main->Settings.RenderScale = scale;
}
int GraphicsController::MsaaSampleCount() const { return Pipeline::Main ? Pipeline::Main->Settings.Samples : 1; }
void GraphicsController::SetMsaaSampleCount(int count) {
    if (Pipeline::Main) Pipeline::Main->Settings.Samples = count;
}

void GraphicsController::SetDetail(int detail) {
    constexpr int ShaderLOD[] = {100, 2147483647};
    if (detail == m_detail) return;
    m_detail = detail <= 1 ? detail : 0;
    const int lod = ShaderLOD[std::clamp(detail, 0, 1)];
    if (Pipeline::Main) Pipeline::Main->Settings.ShaderDetail = lod;
    common::SimLog::Info("Shader LOD->{0}", lod);
}

bool GraphicsController::EnableFov() const { return DuvFov::IsOn; }
void GraphicsController::SetEnableFov(bool enable) { DuvFov::IsOn = enable; }
bool GraphicsController::EnableShadows() const { return Pipeline::Main && Pipeline::Main->Settings.MainLightShadows; }
void GraphicsController::SetEnableShadows(bool enable) {
    if (Pipeline::Main) Pipeline::Main->Settings.MainLightShadows = enable;
}

} // namespace client
