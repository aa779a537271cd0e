#pragma once
#include <string>

#include "engine/animation/tween.h"
#include "engine/scene/object.h"
#include "engine/ui/graphic.h"

// Small helpers that all widgets share.
namespace client {

// The picture of a sprite, for materials; for lack of one the other.
engine::TexturePtr PictureOf(const std::string& sprite, const engine::TexturePtr& otherwise);

std::string GetNumStr(int32_t num); // 42 as its two digits' sprites

// To a place measured from its parent's pivot, whatever its anchors are.
engine::Tween TweenLocalPosition(engine::Object& object, glm::vec2 to, float seconds);

} // namespace client
