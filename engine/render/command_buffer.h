#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <string>
#include <variant>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/shader.h"

// Rendering commands as plain data: recorded during the frame, executed once by the device, and compared as text in
// tests.
namespace engine {

// Data of an instance, for instancing. Everything that commonly differs between objects is here, so that they can share
// a draw call.
struct InstanceData {
    glm::vec4 Row[3]{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}; // world matrix
    glm::vec4 Fx{0, 0, 0, -1}; // x: paint, y: dissolve progress, z: sway, w: first joint (-1: none)
    // Alpha of Base: opacity; of Blink and Glow: strength; of Outline: 0 for a darkened surface colour instead.
    Color Base, Blink{0, 0, 0, 0}, Glow{0, 0, 0, 0}, Outline{0, 0, 0, 0};
    static InstanceData At(const glm::mat4& place);
    glm::vec3 Apply(glm::vec3 point) const;
};

namespace Cmd {
struct Begin {
    const char* Pass; // a string literal
};
struct Target {
    const Texture* To; // null: the window
    int Width, Height;
    bool ClearColor, ClearDepth;
    glm::vec4 Color;
    glm::vec4 Viewport; // x, y, width, height as fractions of the target
};
struct Global { // First: index in Vectors
    PropertyId Name;
    uint32_t First, Count;
};
struct GlobalTexture {
    PropertyId Name;
    const Texture* Value;
};
struct Use {
    int Program;
    PassState State;
};
struct Values {
    const PropertyBlock *Of, *Own; // of the material and of the renderer; either may be null
};
struct Draw {
    const Mesh* Geometry;
    uint32_t First, Count; // First: index in Instances
};
struct Copy {                 // copies the whole texture, scaled to the target
    const Texture *From, *To; // null: the window
};
struct Dispatch { // runs a compute program with that many groups; ignored by devices without compute support
    const char* Name;
    uint32_t Groups;
};
struct Procedural { // draws vertices written by a compute program
    uint32_t Vertices;
};
} // namespace Cmd
using Command = std::variant<Cmd::Begin, Cmd::Target, Cmd::Global, Cmd::GlobalTexture, Cmd::Use, Cmd::Values, Cmd::Draw,
                             Cmd::Copy, Cmd::Dispatch, Cmd::Procedural>;

struct DrawStats {
    int Draws = 0, States = 0;
    long Triangles = 0, Instances = 0;
};

class CommandBuffer {
  public:
    void Begin(const char* pass) { Commands.push_back(Cmd::Begin{pass}); }
    void SetTarget(const Cmd::Target& target) { Change(target); }
    // Global shader values; they keep their value until set again.
    void SetGlobal(PropertyId name, glm::vec4 value) { SetGlobal(name, std::span(&value, 1)); }
    void SetGlobal(PropertyId name, const glm::mat4& value) { SetGlobal(name, std::span(&value[0], 4)); }
    void SetGlobal(PropertyId name, std::span<const glm::vec4> values);
    void SetGlobal(PropertyId name, std::span<const float> values); // packed, four to a vector
    void SetGlobal(PropertyId name, const Texture* value) { Change(Cmd::GlobalTexture{name, value}); }
    void SetView(const glm::mat4& viewProjection);
    void Use(const ShaderPass& pass) { Use(pass.Program, pass.State); }
    void Use(int program, const PassState& state);
    // For the following draws, until the next Use().
    void SetValues(const PropertyBlock* material, const PropertyBlock* own);
    // Draws a mesh directly, without a renderer or draw list.
    void Draw(const Mesh& mesh, const Material& material, const InstanceData& at, PassTags tag = Tags::Lit);
    void Draw(const Mesh& mesh, const Material& material, std::span<const InstanceData> at, PassTags tag = Tags::Lit);
    void DrawFullScreen(int program, const PassState& state); // a triangle that covers the target
    void Copy(const Texture* from, const Texture* to) { Change(Cmd::Copy{from, to}); }
    // Copies a texture through a material. Its shader reads "_MainTex" and must be compiled with the define FULL.
    void Blit(const Texture& from, const Texture* to, const Material& through);
    void Clear();

    // One command per line, as "draw 3476 triangles x 2", for tests.
    std::string Text() const;
    DrawStats Count() const;

    std::vector<Command> Commands;
    std::vector<InstanceData> Instances;
    std::vector<glm::vec4> Vectors;
    std::vector<glm::vec4> Joints; // three rows of a matrix per joint

  private:
    void Change(const Command& command) { // these commands also reset the device's program
        Commands.push_back(command);
        m_isUsed = false;
    }
    Cmd::Use m_used{};
    bool m_isUsed = false;
};

// Packs an instance with the material values that travel in InstanceData.
InstanceData Pack(const InstanceData& at, const Material& material, const PropertyBlock* own);

} // namespace engine
