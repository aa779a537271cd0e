#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <string>
#include <variant>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/render/shader.h"

// What the device shall do, as plain values: recorded first, run once a frame, and read as text by tests.
namespace engine {

// All that differs from object to object, so that nothing breaks a batch.
struct InstanceData {
    glm::vec4 Row[3]{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}; // world matrix
    glm::vec4 Fx{0, 0, 0, -1};                                  // paint, dissolved, sway, first joint (-1: none)
    Color Base, Blink{0, 0, 0, 0}, Glow{0, 0, 0, 0}, Outline{0, 0, 0, 0}; // alpha: fade, strength, strength, own or not
    static InstanceData At(const glm::mat4& place);
    glm::vec3 Apply(glm::vec3 point) const;
};

namespace Cmd {
struct Begin {
    const char* Pass; // a literal
};
struct Target {
    const Texture* To; // null: the window
    int Width, Height;
    bool ClearColor, ClearDepth;
    glm::vec4 Color;
    glm::vec4 Viewport; // x, y, width, height, in parts of the whole
};
struct Global { // from Vectors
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
    const PropertyBlock *Of, *Own; // the material's, the renderer's; either may be null
};
struct Draw {
    const Mesh* Geometry;
    uint32_t First, Count; // from Instances
};
struct Copy {                 // the whole picture, scaled to fit
    const Texture *From, *To; // null: the window
};
struct Dispatch { // a computing program, in that many groups; a device that has none passes over it
    const char* Name;
    uint32_t Groups;
};
struct Procedural { // vertices that such a program has left behind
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
    // Global values stay until they are set again.
    void SetGlobal(PropertyId name, glm::vec4 value) { SetGlobal(name, std::span(&value, 1)); }
    void SetGlobal(PropertyId name, const glm::mat4& value) { SetGlobal(name, std::span(&value[0], 4)); }
    void SetGlobal(PropertyId name, std::span<const glm::vec4> values);
    void SetGlobal(PropertyId name, std::span<const float> values); // four in a vector
    void SetGlobal(PropertyId name, const Texture* value) { Commands.push_back(Cmd::GlobalTexture{name, value}); }
    void SetView(const glm::mat4& viewProjection);
    void Use(const ShaderPass& pass) { Use(pass.Program, pass.State); }
    void Use(int program, const PassState& state);
    void SetValues(const PropertyBlock* material, const PropertyBlock* own); // for the draws until the next state
    // One mesh with its material, outside the lists of renderers.
    void Draw(const Mesh& mesh, const Material& material, const InstanceData& at, PassTags tag = Tags::Lit);
    void Draw(const Mesh& mesh, const Material& material, std::span<const InstanceData> at, PassTags tag = Tags::Lit);
    void DrawFullScreen(int program, const PassState& state); // a triangle over everything
    void Copy(const Texture* from, const Texture* to) { Change(Cmd::Copy{from, to}); }
    // The picture through a material whose shader reads it as "_MainTex" and covers everything (define FULL).
    void Blit(const Texture& from, const Texture* to, const Material& through);
    void Clear();

    // One line a command: "draw 3476 triangles x 2". What a test reads.
    std::string Text() const;
    DrawStats Count() const;

    std::vector<Command> Commands;
    std::vector<InstanceData> Instances;
    std::vector<glm::vec4> Vectors;
    std::vector<glm::vec4> Joints; // three rows each

  private:
    void Change(const Command& command) { // of the target: the state is set anew
        Commands.push_back(command);
        m_isUsed = false;
    }
    Cmd::Use m_used{};
    bool m_isUsed = false;
};

// A mesh and a material's values as the GPU wants them.
InstanceData Pack(const InstanceData& at, const Material& material, const PropertyBlock* own);

} // namespace engine
