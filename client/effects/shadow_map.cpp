#include "client/effects/shadow_map.h"

#include "client/effects/toon_render_feature.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/render/light.h"

namespace client {

COMPONENT(ShadowMap, engine::Component)

void ShadowMap::OnEnable() {
    ToonShadowPass::ShadowCamera = Owner().Get<engine::Camera>();
    ToonShadowPass::ShadowLight = Owner().Get<engine::Light>();
    ++Count;
}
void ShadowMap::OnFrame() {
    const engine::Camera* camera = Owner().Get<engine::Camera>();
    if (!camera) return;
    ToonShadowPass::ShadowViewMatrix = camera->View();
    ToonShadowPass::ShadowProjMatrix = camera->Projection();
}
void ShadowMap::OnDisable() {
    if (Count > 0 && --Count > 0) return;
    ToonShadowPass::ShadowCamera = nullptr;
    ToonShadowPass::ShadowLight = nullptr;
}

} // namespace client
