#pragma once

// The engine's own shaders, each group in a file of its own; own_shaders.cpp lists them.
namespace engine {

extern const char* const VertexText;   // one for everything; defines choose its variants
extern const char* const FragmentText; // what every fragment program may use

// surface_shaders.cpp
extern const char* const LitText;
extern const char* const OutlineText;
extern const char* const OcclusionText;
extern const char* const LightText;
extern const char* const DepthText;
extern const char* const RibbonText;
extern const char* const PictureText;

// ground_shaders.cpp
extern const char* const GroundText;
extern const char* const WaterText;
extern const char* const SkyText;

// sign_shaders.cpp
extern const char* const MarkShapesText; // functions for whatever is a mark on the ground
extern const char* const MarkText;       // those of ground_mark.h, behind the functions
extern const char* const ParticleText;   // of particles.h, all but models

void AddOwnShaders();

} // namespace engine
