#include "engine/ui/group.h"

#include "engine/reflect/register.h"
#include "engine/ui/mask.h"

namespace engine {
COMPONENT(Group, Graphic, alpha, interactable, blocksRaycasts, ignoreParentGroups)
COMPONENT(Mask, Graphic, radius)

void Group::Enter(DrawState& state) { state.Alpha = (ignoreParentGroups ? 1 : state.Alpha) * alpha; }

Clip Mask::Area() const {
    const Rect& rect = Graphic::Area();
    vec2 half = rect.Size * 0.5f * vec2(glm::length(rect.World.X), glm::length(rect.World.Y));
    return {rect.World.Center, half, std::min(radius, std::min(half.x, half.y))};
}

} // namespace engine
