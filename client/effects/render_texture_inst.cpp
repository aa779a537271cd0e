#include "client/effects/render_texture_inst.h"

#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"

namespace client {

COMPONENT(RenderTextureInst, engine::Component, m_Width, m_Height, m_RenderCamera, m_RawImage, SetRenderCamera)

void RenderTextureInst::OnAwake() {
    if (!m_RawImage) m_RawImage = Owner().Get<engine::RawImage>();
    if (!m_RawImage) common::SimLog::Error("RenderTextureInst need a 'RawImage' to display");
}

void RenderTextureInst::SetRenderCamera(engine::Camera* camera) {
    if (m_RenderCamera && m_RenderCamera != camera) m_RenderCamera->TargetTexture = nullptr;
    m_RenderCamera = camera;
    SetRenderTexture();
}

void RenderTextureInst::SetRenderTexture() {
    if (!m_Texture) m_Texture = engine::MakeTexture({.Width = m_Width, .Height = m_Height, .Depth = true});
    if (m_RawImage) m_RawImage->Texture = m_Texture;
    if (!m_RenderCamera) return;
    m_RenderCamera->TargetTexture = m_Texture; // first: without it the camera would draw to the window
    if (!m_RenderCamera->IsEnabled()) m_RenderCamera->SetEnabled(true);
}

void RenderTextureInst::Clear() {
    if (m_RawImage) m_RawImage->Texture = nullptr;
    if (!m_RenderCamera) return;
    if (m_RenderCamera->IsEnabled()) m_RenderCamera->SetEnabled(false);
    m_RenderCamera->TargetTexture = nullptr;
}

void RenderTextureInst::OnPause(bool isPaused) { isPaused ? Clear() : SetRenderTexture(); }
void RenderTextureInst::OnDestroy() {
    Clear();
    ReleaseRenderTexture();
}

} // namespace client
