// Weak bodies of what is declared here and not written yet: the real ones win. A class's own callbacks (OnEnable and
// the like) are added to its header together with its source file.
#include "client/effects/graphics_controller.h"
#include "client/effects/visibility.h"
#include "common/errors.h"

#define PENDING \
    { throw common::InvalidOperationError(std::string(__func__) + " isn't written yet."); }
#define WEAK __attribute__((weak))

namespace client {

WEAK void IFollowInfo::UpdateFollowPosition(Camera&, Object&, Canvas&, const Object&, glm::vec3, float) PENDING

    WEAK engine::Camera* GraphicsController::MainCamera() PENDING WEAK engine::Camera* GraphicsController::UICamera()
        PENDING WEAK void GraphicsController::SetRenderType(CameraRenderType type) {
    m_renderType = type;
}
WEAK float GraphicsController::RenderScale() const PENDING WEAK
    void GraphicsController::SetRenderScale(float) PENDING WEAK
    int GraphicsController::MsaaSampleCount() const PENDING WEAK
    void GraphicsController::SetMsaaSampleCount(int) PENDING WEAK void GraphicsController::SetDetail(int) PENDING WEAK
    bool GraphicsController::EnableFov() const PENDING WEAK void GraphicsController::SetEnableFov(bool) PENDING WEAK
    bool GraphicsController::EnableShadows() const PENDING WEAK void GraphicsController::SetEnableShadows(bool) PENDING

} // namespace client
