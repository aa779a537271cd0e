#pragma once
#include "engine/render/pass.h"

namespace engine {

class Pipeline;

// Draws the scene as the game wants it without further features: shadows, what stands still, strokes for those whom it
// hides, what moves, the sky, outlines, and what is seen through.
std::unique_ptr<RenderFeature> MakeSceneFeature(const Pipeline& pipeline);

} // namespace engine
