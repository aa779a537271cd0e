#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "engine/ui/painter.h"

// Renders the interface's list of quads with OpenGL ES 3 in the current context.
namespace engine {

struct Shader;

class InterfaceDrawer {
  public:
    InterfaceDrawer();
    ~InterfaceDrawer();
    InterfaceDrawer(const InterfaceDrawer&) = delete;
    InterfaceDrawer& operator=(const InterfaceDrawer&) = delete;

    void Draw(Painter& picture); // draws on top of the bound framebuffer
    int Draws() const { return m_draws; }

  private:
    struct Program {
        struct Value {
            int Location, Property, Type, Unit; // Unit: texture unit, only for samplers
            uint64_t Keyword;
        };
        uint32_t Id = 0;
        int View = -1, AtlasSize = -1, Time = -1;
        int MaskAxes = -1, MaskUvs = -1, MaskMore = -1, MaskOffsets = -1;
        std::vector<Value> Values; // uniforms set from the material
    };
    Program Build(const char* name, const char* look, bool isMasked);
    const Program& ProgramFor(const Material* look, bool isMasked);
    static void SetMask(const Program& program, const Painter& picture, int number);
    void SendAtlas(Atlas& atlas);
    void SendQuads(const Painter& picture);
    void SetValues(const Program& program, const Material& look);
    void PointTo(uint32_t firstQuad);

    Program m_plain;
    // By the material's shader, and whether a picture mask applies.
    std::map<std::pair<const Shader*, bool>, Program> m_programs;
    uint32_t m_atlas = 0, m_buffer = 0, m_array = 0;
    int m_atlasHeight = 0, m_draws = 0;
    std::vector<Quad> m_sent;
};

} // namespace engine
