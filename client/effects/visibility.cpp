#include "client/effects/visibility.h"

#include "engine/reflect/register.h"
#include "engine/render/camera.h"
#include "engine/ui/canvas.h"

namespace client {

COMPONENT(CameraVisibility, Component)

void IFollowInfo::UpdateFollowPosition(Camera& camera, Object& view, Canvas& canvas, const Object& entity,
                                       glm::vec3 offset, float correct) {
    if (!view.Rect) return;
    glm::vec3 target = entity.WorldPosition() + offset;
    if (const glm::vec3 way = target - camera.Eye(); correct > 0 && glm::length(way) > 1e-5f)
        target.x -= glm::dot(camera.Right(), glm::normalize(way)) * camera.Aspect() * correct;
    const glm::vec3 point = camera.WorldToScreen(target);
    view.Rect->Position =
        (glm::vec2(point) / glm::vec2(engine::Screen::Width(), engine::Screen::Height()) - 0.5f) * canvas.Size;
}

} // namespace client
