#include "client/effects/effect_follow.h"

#include "client/effects/visibility.h"
#include "client/framework/ui_manager.h"
#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"

namespace client {

COMPONENT(EffectFollow, engine::Component, Camera, Canvas, View)

void EffectFollow::CheckParams() {
    if (!Camera) Camera = engine::Camera::Main;
    if (Canvas) return;
    const Object* layer = UIManager::Instance().UIGameInfo50();
    if (layer) Canvas = layer->GetAbove<engine::Canvas>();
}
Object* EffectFollow::Layer() {
    CheckParams();
    Object* signs = UIManager::Instance().UIGameInfo50();
    if (signs && signs->GetAbove<engine::Canvas>() == Canvas.Get()) return signs;
    return Canvas ? &Canvas->Owner() : nullptr;
}
void EffectFollow::OnFrame() {
    if (!View) return;
    CheckParams();
    if (Camera && Canvas) IFollowInfo::UpdateFollowPosition(*Camera, Owner(), *Canvas, *View, glm::vec3(0), 0);
}

} // namespace client
