#pragma once

// The engine's own shaders.
namespace engine {

extern const char* const VertexText;   // one for everything; defines choose its variants
extern const char* const FragmentText; // what every fragment program may use
extern const char* const MarkText;     // of ground_mark.h
extern const char* const ParticleText; // of particles.h, all but models
void AddOwnShaders();

} // namespace engine
