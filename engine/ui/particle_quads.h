#pragma once
#include "engine/render/particles.h"
#include "engine/ui/graphic.h"

namespace engine {

// Draws a particle system within the interface, with the same look as in the 3D world.
void DrawParticles(const ParticleSystem& system, const DrawState& state);

} // namespace engine
