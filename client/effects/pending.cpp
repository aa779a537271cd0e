// Weak bodies of what is declared here and not written yet: the real ones win. A class's own callbacks (OnEnable and
// the like) are added to its header together with its source file.
#include "client/effects/effect_controller.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/visibility.h"
#include "common/errors.h"

#define PENDING \
    { throw common::InvalidOperationError(std::string(__func__) + " isn't written yet."); }
#define WEAK __attribute__((weak))

namespace client {

using lockstep::EntityHandle;

WEAK void EffectController::Init(EntityHandle, Group*) PENDING WEAK void EffectController::AddEvent() PENDING WEAK
    void EffectController::RemoveEvent() PENDING WEAK void EffectController::OnUpdateCamera(
        sim::Frame&) PENDING WEAK Object* EffectController::GetMountPoint(const EffectAssetData&) const PENDING WEAK
    void EffectController::AddEffectAsync(EntityHandle, const EffectInst&, int, EntityHandle) PENDING WEAK
    void EffectController::AutoEffectAsync(EntityHandle, const EffectInst&, int, EntityHandle)
        PENDING WEAK Object* EffectController::AddEffectSync(EntityHandle, const EffectInst&, int, EntityHandle) PENDING
    WEAK Object* EffectController::AutoEffectSync(EntityHandle, const EffectInst&, int, EntityHandle) PENDING WEAK
    void EffectController::RemoveEffect(EntityHandle, const EffectInst&)
        PENDING WEAK Object* EffectController::GetEffectObj(const EffectInst&) const PENDING WEAK
    common::Task<> EffectController::PreloadEffectInstAsync(int, int,
                                                            int) PENDING WEAK Object& EffectController::ObjCache()
        PENDING WEAK EffectPlayResult EffectController::PlayEffect(Object*, std::function<void()>) PENDING WEAK
    void EffectController::StopEffect(Object*) PENDING WEAK void EffectController::ResetEffects() PENDING WEAK
    void EffectController::ResetAudios() PENDING WEAK void EffectController::ShowPlayerModel(float) PENDING WEAK
    void EffectController::HidePlayerModel() PENDING WEAK
    void EffectController::SetStealthAlpha(float, bool) PENDING WEAK
    void EffectController::OnEnterBlink(Color, float, float, uint8_t) PENDING WEAK
    void EffectController::SetGlow(bool, const Color*) PENDING WEAK
    void EffectController::EnterSpecialEffect(const EffectAssetData&, EntityHandle, EntityHandle, Object*) PENDING WEAK
    void EffectController::LeaveSpecialEffect(const EffectAssetData&, EntityHandle, EntityHandle, Object*) PENDING WEAK
    void EffectController::CheckRendersAndMaterials() PENDING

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
