#include "engine/ui/world_layer.h"

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"

namespace engine {
COMPONENT(WorldPoint, Graphic, target, offset)
COMPONENT(WorldLayer, Graphic)

static constexpr float Beyond = 1.05f; // relative to the screen: elements partly outside stay visible

void WorldLayer::Arrange() {
    if (!Camera::Main) return;
    const glm::mat4 toPicture = Camera::Main->ViewProjection();
    for (Object* child : Owner().Children()) {
        auto* point = child->Get<WorldPoint>();
        if (!point || !child->IsActive()) continue;
        const glm::vec3 at = point->target ? point->target->WorldPosition() + point->offset : point->At;
        const glm::vec4 p = toPicture * glm::vec4(at, 1);
        point->IsInView = p.w > 0 && std::abs(p.x) < p.w * Beyond && std::abs(p.y) < p.w * Beyond;
        child->Rect->Visible = point->IsInView;
        if (!point->IsInView) continue;
        child->Rect->AnchorMin = child->Rect->AnchorMax = vec2(0.5f);
        child->Rect->Position = vec2(p) / p.w * 0.5f * Area().Size + point->Shift;
    }
}

} // namespace engine
