#pragma once
#include <vector>

#include "engine/audio/sound_recipe.h"

namespace engine {

// Renders the samples of a recipe. ratio: frequency relative to A (440 Hz); holdMs: how long layers with Sustain hold
// the note. The result is the same on every machine.
std::vector<float> RenderSound(const SoundRecipe& recipe, float ratio = 1, float holdMs = 0);

} // namespace engine
