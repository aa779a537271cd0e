#pragma once

// GLSL sources of the built-in shaders, grouped by file; own_shaders.cpp registers them.
namespace engine {

extern const char* const VertexText;   // the common vertex shader; defines select its variants
extern const char* const FragmentText; // functions available to every fragment program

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
extern const char* const MarkShapesText; // helper functions for ground marks
extern const char* const MarkText;       // marks of ground_mark.h; needs MarkShapesText
extern const char* const ParticleText;   // flat particles of particles.h

void AddOwnShaders();

} // namespace engine
