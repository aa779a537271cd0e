#pragma once
#include "engine/render/particles.h"
#include "engine/ui/graphic.h"

namespace engine {

// The living particles of a system in a panel, as they look in the world.
void DrawParticles(const ParticleSystem& system, const DrawState& state);

} // namespace engine
