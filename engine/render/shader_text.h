#pragma once

// The engine's own shaders.
namespace engine {

extern const char* const VertexText;   // one for everything; defines choose its variants
extern const char* const FragmentText; // what every fragment program may use
void AddOwnShaders();

} // namespace engine
