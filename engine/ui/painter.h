#pragma once
#include <GLES3/gl3.h>

#include <algorithm>
#include <cstdint>
#include <glm/glm.hpp>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/enum_names.h"
#include "engine/reflect/kind.h"
#include "engine/scene/rect.h"

// Everything the interface shows is a quad whose picture the shader computes from a signed distance: boxes with round
// or cut corners, glyphs and icons from one small atlas. So everything is sharp at any size and one draw call does.
namespace engine {
using glm::vec2;
using glm::vec4;

Color Mix(Color a, Color b, float t);

struct Clip {
    vec2 Center{0}, Half{1e6f};
    float Radius = 0;
};
enum class Fill : uint8_t { All, Right, Up, Clock, Left };
ENUM_NAMES(Fill, All, Right, Up, Clock, Left)

struct Quad { // one instance, 124 bytes
    vec4 Axes, Box, Uv, ClipBox;
    vec4 More; // kind, distance range, border, skew
    vec4 Fx;   // fill amount, fill method, clip radius, softness
    Color Top, Bottom, Border;
};

struct Glyph { // a piece of the atlas
    vec4 Uv{0};
    vec2 Min{0}, Max{0}; // in em for letters, in 1/64 for icons, with the margin
    float Range = 0;     // distance that the texels span, same unit
    float Advance = 0;
};

// Closed or open lines, from the words of an SVG path or from a font.
struct VectorPath {
    std::vector<std::vector<vec2>> Lines;
    std::vector<bool> Closed;
    void Begin(vec2 p) { Lines.push_back({p}), Closed.push_back(false); }
    void Curve(vec2 b, vec2 c, int steps);         // quadratic
    void Curve(vec2 b, vec2 c, vec2 d, int steps); // cubic
    void Scale(float k);
    static VectorPath FromPath(std::string_view text);
};

// One layer of a sprite: a box that fits itself to the rectangle, or an icon's outline.
struct SpriteLayer {
    vec4 Inset{0}; // left, top, right, bottom; negative grows
    vec4 Radius{0}; // the four corners; negative cuts them
    float Skew = 0, Border = 0, Soft = 0, Period = 0;
    int Kind = 0; // 0 box, 1 outline, 3 stripes
    bool Glow = false, Tint = true;
    Color Top, Bottom, Edge{0, 0, 0, 0};
    Glyph Shape;
};
struct Sprite {
    std::vector<SpriteLayer> Layers;
    vec2 Size{0}; // native size; 0: a box that takes any
    bool IsIcon = false;
};

class Painter {
  public:
    void Init();
    void LoadSprites(const std::string& file); // palette, boxes and icons
    const Sprite* FindSprite(std::string_view name) const;

    // Draws the distance to the outline into the atlas, a texel per unit. Holes: where lines lie in each other (icons)
    // or run the other way (fonts).
    Glyph AddShape(const VectorPath& shape, float range, float stroke = 0, bool font = false);
    void Draw(const Sprite& sprite, const Frame2& at, vec2 size, Color tint, float alpha, const Clip& clip,
              float amount = 1, Fill method = Fill::All, float outline = 0, Color outlineColor = {});
    void Push(const Quad& q) { // what lies outside its mask is left out: long lists cost what is seen
        float reach = q.Box.z + q.Box.w + q.Fx.w;
        vec2 away = glm::abs(vec2(q.Box.x - q.ClipBox.x, q.Box.y - q.ClipBox.y)) - vec2(q.ClipBox.z, q.ClipBox.w);
        if (away.x < reach && away.y < reach) m_quads.push_back(q);
    }
    float Area() const { // for the figures: units painted
        float sum = 0;
        for (auto& q : m_quads) sum += 4 * (q.Box.z + q.Fx.w) * (q.Box.w + q.Fx.w);
        return sum;
    }

    // A picture of its own: a rendered scene, a map. A run of quads knows the atlas and one picture; only a second picture
    // costs another draw call.
    void SetPicture(const std::string& name, GLuint texture) { m_pictures[name] = texture; }
    void DrawPicture(const std::string& name, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint, float alpha,
                     const Clip& clip);

    void Begin() { m_quads.clear(), m_runs.assign(1, {}); }
    bool Flush(vec2 canvas); // false: the quads are those of the last frame
    size_t Runs() const { return m_runs.size(); }
    size_t Count() const { return m_quads.size(); }
    size_t AtlasUsed() const { return m_used; }
    int AtlasRows() const { return *std::max_element(m_floor.begin(), m_floor.end()); }
    int AtlasSide() const { return Side; }

  private:
    void Attributes(size_t first);
    static constexpr int Side = 1024;
    struct Run {
        GLuint Picture = 0;
        size_t First = 0;
    };
    std::vector<Quad> m_quads, m_sent;
    std::vector<Run> m_runs;
    std::unordered_map<std::string, GLuint> m_pictures;
    std::unordered_map<std::string, Sprite> m_sprites;
    std::vector<uint8_t> m_pixels;
    std::vector<int> m_floor = std::vector<int>(Side); // how far down each column of the atlas is taken
    size_t m_used = 0;
    int m_low = 0, m_high = Side; // rows to send to the atlas
    GLuint m_program = 0, m_atlas = 0, m_buffer = 0, m_vao = 0;
    GLint m_view = -1;
};
GLuint MakeProgram(const char* vertex, const char* fragment);
} // namespace engine
