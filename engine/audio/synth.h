#pragma once
#include <vector>

#include "engine/audio/sound_recipe.h"

namespace engine {

// Makes the samples of a recipe. Ratio: the note against A (440 Hz). The same recipe gives the same samples everywhere.
std::vector<float> RenderSound(const SoundRecipe& recipe, float ratio = 1, float holdMs = 0);

} // namespace engine
