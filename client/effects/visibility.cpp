#include "client/effects/visibility.h"

#include <glm/geometric.hpp>
#include <glm/vec2.hpp>

#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"

namespace client {

using namespace engine;

COMPONENT(CameraVisibility, Component)
COMPONENT(RendererLayerController, Component, _canvas, _renderer, _renderers)
COMPONENT(ImageReplace, Component, _image, sprites)
COMPONENT(PlayerGrassFOV, Component, m_Grass, m_Floor)

void RendererLayerController::SetParticleLayer() {
    if (!_canvas) _canvas = Owner().GetAbove<Canvas>();
    if (!_canvas) return;
    if (!_renderer) _renderer = Owner().Get<Renderer>();
    if (_renderer) _renderer->sortingOrder = _canvas->sortingOrder;
    if (_renderers.empty())
        for (Renderer* each : Owner().AllBelow<Renderer>(Which::All)) _renderers.push_back(each);
    for (const auto& each : _renderers)
        if (each) each->sortingOrder = _canvas->sortingOrder;
}

void ImageReplace::SetSprite(int32_t index) {
    if (sprites.empty() || index == _index) return;
    _index = index;
    if (_image && index >= 0 && size_t(index) < sprites.size()) _image->sprite = sprites[size_t(index)];
}

void PlayerGrassFOV::OnStart() {
    if (m_Grass) m_GrassRenderer = m_Grass->Get<Renderer>();
    if (m_Floor) m_FloorRenderer = m_Floor->Get<Renderer>();
}

void IFollowInfo::UpdateFollowPosition(Camera& camera, Object& view, Canvas& canvas, const Object& entity,
                                       glm::vec3 offset, float correct) {
    if (!view.Rect) return;
    glm::vec3 target = entity.WorldPosition() + offset;
    if (const glm::vec3 toTarget = target - camera.Eye(); correct > 0 && glm::length(toTarget) > 1e-5f)
        target.x -= glm::dot(camera.Right(), glm::normalize(toTarget)) * camera.Aspect() * correct;
    const glm::vec3 point = camera.WorldToScreen(target);
    view.Rect->Position =
        (glm::vec2(point) / glm::vec2(engine::Screen::Width(), engine::Screen::Height()) - 0.5f) * canvas.Size;
}

} // namespace client
