#include "engine/ui/image.h"

#include <glm/gtc/quaternion.hpp>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/layout.h"

namespace engine {
COMPONENT(Graphic, Component, raycastTarget)
COMPONENT(Image, Graphic, sprite, color, fillAmount, fillMethod, keepAspect, outline, outlineColor, skew, SetNativeSize)
COMPONENT(RawImage, Graphic, texture, uv, radius, color)
COMPONENT(Spinner, Graphic, speed)

const Sprite& Image::ActiveSprite() {
    const std::string& name = !OverrideSprite.empty() ? OverrideSprite : !StateSprite.empty() ? StateSprite : sprite;
    if (!m_shown || m_shown->Name != name) m_shown = &Sprites::Get(name.empty() ? "White" : name);
    return *m_shown;
}

void Image::SetNativeSize() {
    vec2 size = ActiveSprite().Size;
    if (size == vec2(0)) return;
    Area().AnchorMax = Area().AnchorMin;
    Area().SizeDelta = size;
}

void Image::Draw(DrawState& state) {
    if (color.A == 0) return;
    const Sprite& shown = ActiveSprite();
    vec2 size = Area().Size;
    if (shown.IsIcon && keepAspect) size = shown.Size * std::min(size.x / shown.Size.x, size.y / shown.Size.y);
    state.Paint.Lean = skew;
    state.Paint.Draw(shown, Area().World, size, color, state.Alpha, state.Mask, fillAmount, fillMethod, outline,
                     outlineColor);
    state.Paint.Lean = 0;
}

void RawImage::Draw(DrawState& state) {
    if (color.A == 0) return;
    if (Texture)
        state.Paint.DrawPicture(Texture.get(), uv, radius, Area().World, Area().Size, color, state.Alpha, state.Mask);
    else if (!texture.empty())
        state.Paint.DrawPicture(texture, uv, radius, Area().World, Area().Size, color, state.Alpha, state.Mask);
}

void Spinner::Adapt() {
    Rect& rect = Area();
    // Rotates about its centre, so the pivot must be there.
    if (rect.AnchorMin == rect.AnchorMax && rect.Pivot != vec2(0.5f)) {
        rect.Position += (vec2(0.5f) - rect.Pivot) * rect.SizeDelta;
        rect.Pivot = vec2(0.5f);
    }
    const float angle = -glm::radians(speed) * StepSeconds;
    Owner().Rotation = glm::normalize(glm::angleAxis(angle, glm::vec3(0, 0, 1)) * Owner().Rotation);
}

} // namespace engine
