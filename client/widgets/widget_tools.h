#pragma once
#include <string>

#include "engine/animation/tween.h"
#include "engine/scene/object.h"
#include "engine/ui/graphic.h"

// Helper functions for widgets.
namespace client {

// The sprite's texture, for materials; `otherwise` if it has none.
engine::TexturePtr PictureOf(const std::string& sprite, const engine::TexturePtr& otherwise);

std::string GetNumStr(int32_t num); // converts digits to sprite tags

// Animates the position relative to the parent's pivot, independent of the anchors.
engine::Tween TweenLocalPosition(engine::Object& object, glm::vec2 to, float seconds);

} // namespace client
