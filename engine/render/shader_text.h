#pragma once

// The engine's own shaders, each group in a file of its own; own_shaders.cpp lists them.
namespace engine {

extern const char* const VertexText;   // one for everything; defines choose its variants
extern const char* const FragmentText; // what every fragment program may use

// Fragment programs.
extern const char *const LitText,
    *const OutlineText, *const OcclusionText, *const LightText, *const DepthText,
                                                                    *const RibbonText,
                                                                        *const PictureText; // surface_shaders.cpp
extern const char *const GroundText, *const WaterText, *const SkyText;                      // ground_shaders.cpp
extern const char* const MarkText;     // sign_shaders.cpp: of ground_mark.h,
extern const char* const ParticleText; // and of particles.h, all but models
void AddOwnShaders();

} // namespace engine
