#include "engine/ui/group.h"

#include "engine/reflect/register.h"
#include "engine/ui/mask.h"

namespace engine {
COMPONENT(Group, Graphic, alpha, interactable, blocksRaycasts, ignoreParentGroups)
COMPONENT(Mask, Graphic, radius, picture, threshold)

void Group::Enter(DrawState& state) { state.Alpha = (ignoreParentGroups ? 1 : state.Alpha) * alpha; }

Clip Mask::Cut(const DrawState& state) const {
    Clip cut = Intersect(state.Mask, Area());
    const Sprite* shown = picture.empty() ? nullptr : &Sprites::Get(picture);
    if (!shown || !shown->Texture) return cut;
    const Rect& rect = Graphic::Area();
    cut.Picture = state.Paint.AddMask({.Picture = shown->Texture.get(),
                                       .Uv = shown->Uv,
                                       .At = rect.World,
                                       .Size = rect.Size,
                                       .MinAlpha = threshold,
                                       .Offset = PictureOffset,
                                       .Around = state.Mask.Picture});
    return cut;
}

Clip Mask::Area() const {
    const Rect& rect = Graphic::Area();
    vec2 half = rect.Size * 0.5f * vec2(glm::length(rect.World.X), glm::length(rect.World.Y));
    return {rect.World.Center, half, std::min(radius, std::min(half.x, half.y))};
}

} // namespace engine
