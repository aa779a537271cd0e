#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "engine/ui/painter.h"

// Draws the interface's list with OpenGL ES 3, on the thread's current context.
namespace engine {

struct Shader;

class InterfaceDrawer {
  public:
    InterfaceDrawer();
    ~InterfaceDrawer();
    InterfaceDrawer(const InterfaceDrawer&) = delete;
    InterfaceDrawer& operator=(const InterfaceDrawer&) = delete;

    void Draw(Painter& picture); // onto what is bound, over what is there
    int Draws() const { return m_draws; }

  private:
    struct Program {
        struct Value {
            int Place, Property, Type, Unit; // a unit only for textures
            uint64_t Keyword;
        };
        uint32_t Id = 0;
        int View = -1, AtlasSize = -1, Time = -1;
        int MaskAxes = -1, MaskUvs = -1, MaskMore = -1, MaskOffsets = -1;
        std::vector<Value> Values; // that come from the material
    };
    Program Build(const char* name, const char* look, bool isMasked);
    const Program& ProgramFor(const Material* look, bool isMasked);
    static void SetMask(const Program& program, const Painter& picture, int number);
    void SendAtlas(Atlas& atlas);
    void SendQuads(const Painter& picture);
    void SetValues(const Program& program, const Material& look);
    void PointTo(uint32_t firstQuad);

    Program m_plain;
    std::map<std::pair<const Shader*, bool>, Program> m_programs; // of materials, and of what masks cut
    uint32_t m_atlas = 0, m_buffer = 0, m_array = 0;
    int m_atlasHeight = 0, m_draws = 0;
    std::vector<Quad> m_sent;
};

} // namespace engine
