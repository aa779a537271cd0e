#pragma once
#include <GLES3/gl3.h>
#include <array>
#include <glm/glm.hpp>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "engine/render/model.h"

// Drawing in three steps: the game fills a list of items; passes turn it into commands; a device runs them, or a test
// reads them as text.
namespace engine {

using Rgba = std::array<uint8_t, 4>;
inline Rgba Bytes(glm::vec4 c) {
    Rgba out;
    for (int i = 0; i < 4; ++i) out[size_t(i)] = uint8_t(glm::clamp(c[i], 0.f, 1.f) * 255 + .5f);
    return out;
}

// What differs from object to object travels with the instance, so it never breaks a batch. 80 bytes.
struct Instance {
    glm::vec4 Row[3]; // world matrix
    glm::vec4 Fx{0, 0, 0, -1}; // paint (for light), dissolve, sway in the wind, first joint (-1: none)
    Rgba Base{255, 255, 255, 255}, Blink{}, Glow{}, Outline{}; // a: fade, strength, strength, own colour or not
    static Instance At(const glm::mat4& m) {
        Instance i;
        for (int r = 0; r < 3; ++r) i.Row[r] = glm::vec4(m[0][r], m[1][r], m[2][r], m[3][r]);
        return i;
    }
};

struct Mesh {
    GLuint Vao = 0, Vertices = 0, Indices = 0;
    int Count = 0;
    glm::vec3 Center{0};
    float Radius = 0;
    // The same text built with fewer sides: for shadows, and from this distance on.
    std::shared_ptr<Mesh> Low;
    float LowFrom = 24;
};

// Light-mode tags: the passes of a material.
enum Tag : uint32_t { TagLit = 1, TagShadow = 2, TagOutline = 4, TagOcclusion = 8, TagEffect = 16 };
enum Property { BaseColor, BlinkColor, BlinkIntensity, GlowColor, OutlineColor, DissolveClip, PropertyCount };
struct PropertyBlock {
    uint32_t Has = 0;
    std::array<glm::vec4, PropertyCount> Values{};
    void Set(Property p, glm::vec4 v) { Has |= 1u << p, Values[p] = v; }
};
enum Keyword : uint32_t { EnableOutline = 1, EnableOcclusionRim = 2, EnableBlink = 4, EnableDissolve = 8, EnableGlow = 16 };
// Every renderer may own a copy and change it: draws are joined by what the GPU must know (shader, queue, mesh), never
// by the material object; colours, values and keywords of the copy go into the instance.
struct Material {
    const char* Shader = "lit"; // a literal: joined by its address
    uint32_t Tags = TagLit | TagShadow | TagOutline;
    int Queue = 2000; // from 3000 on: transparent, back to front
    uint32_t Keywords = EnableOutline | EnableOcclusionRim;
    PropertyBlock Values{};
};
struct Item {
    const Mesh* Geometry;
    const Material* Look;
    Instance Data;
    const PropertyBlock* Block = nullptr; // wins over the material's values
};

namespace Cmd {
struct Target { const char* Name; int Width, Height; bool Clear; glm::vec4 Color; };
struct Global { const char* Name; glm::vec4 Value; };
struct Begin { const char* Pass; };
struct Matrix { const char* Name; glm::mat4 Value; };
struct State { const char* Shader; char Depth; bool DepthWrite, Blend, ColorWrite; char Cull; }; // '<' '=' '>' '*'; 'b' 'f' '-'
struct Draw { const Mesh* Geometry; int First, Count; };
} // namespace Cmd
using Command = std::variant<Cmd::Begin, Cmd::Target, Cmd::Global, Cmd::Matrix, Cmd::State, Cmd::Draw>;

struct CommandBuffer {
    std::vector<Command> Commands;
    std::vector<Instance> Instances;
    std::string Text() const;
};

struct Frustum {
    glm::vec4 Planes[6];
    explicit Frustum(const glm::mat4& vp);
    bool Sees(glm::vec3 center, float radius) const;
};

// Adds one instanced draw per mesh and material to the buffer for all items that have the tag.
struct DrawSettings { Tag Mode; int QueueFrom, QueueTo; bool BackToFront; };
using StateOf = Cmd::State (*)(const Material&);
using ItemLists = std::span<const std::span<const Item>>; // what stands still, what was collected for this frame
void DrawByTag(CommandBuffer& out, ItemLists lists, const DrawSettings& s, const glm::mat4& viewProjection, StateOf state);

struct Stats { int Draws = 0, States = 0; long Triangles = 0, Instances = 0; };

class Device {
  public:
    Device(int width, int height, int samples);
    Mesh Upload(const MeshData& data);
    Mesh Upload(const MeshData& data, const MeshData& low, float lowFrom = 24);
    GLuint Texture(const std::string& name, int w, int h, const void* rgba, bool repeat);
    void Joints(const std::vector<glm::mat4>& joints);
    void AddShader(const std::string& name, const char* vertex, const char* fragment, const char* defines = "");
    Stats Run(const CommandBuffer& commands);
    std::vector<uint8_t> Read(bool alpha = false); // bottom row first when with alpha
    void Show(int width, int height); // onto the window
    int Width, Height;

  private:
    struct Program { GLuint Id; std::map<std::string, GLint, std::less<>> Places; };
    std::map<std::string, Program, std::less<>> m_programs;
    std::map<std::string, glm::vec4, std::less<>> m_vectors;
    std::map<std::string, glm::mat4, std::less<>> m_matrices;
    std::vector<glm::vec4> m_texels;
    std::vector<std::pair<std::string, GLuint>> m_textures;
    GLuint m_instances = 0, m_color = 0, m_resolved = 0, m_shadow = 0, m_shadowTexture = 0, m_joints = 0;
    int m_shadowSize = 0;
    size_t m_capacity = 0;
};

} // namespace engine
