#include "engine/ui/painter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "common/errors.h"
#include "common/json.h"

namespace engine {
static std::unordered_map<std::string, Color> s_palette;

Color Color::Parse(std::string_view text) {
    if (text.empty()) return {};
    if (text[0] != '#') {
        size_t slash = text.find('/');
        auto found = s_palette.find(std::string(text.substr(0, slash)));
        if (found == s_palette.end()) throw common::DataError("no colour named " + std::string(text));
        Color color = found->second;
        if (slash != text.npos) color.A = uint8_t(std::stoi(std::string(text.substr(slash + 1))) * 255 / 100);
        return color;
    }
    uint32_t v = uint32_t(std::stoul(std::string(text.substr(1)), nullptr, 16));
    if (text.size() <= 7) v = v << 8 | 255;
    return {uint8_t(v >> 24), uint8_t(v >> 16), uint8_t(v >> 8), uint8_t(v)};
}
Color Mix(Color a, Color b, float t) {
    auto m = [t](uint8_t x, uint8_t y) { return uint8_t(x + (y - x) * t + 0.5f); };
    return {m(a.R, b.R), m(a.G, b.G), m(a.B, b.B), m(a.A, b.A)};
}

// ---- icons: outlines in the words of SVG paths, turned into distances ----
void VectorPath::Curve(vec2 b, vec2 c, int steps) {
    vec2 a = Lines.back().back();
    for (int i = 1; i <= steps; ++i) {
        float t = float(i) / float(steps), s = 1 - t;
        Lines.back().push_back(a * s * s + b * (2 * s * t) + c * t * t);
    }
}
void VectorPath::Curve(vec2 b, vec2 c, vec2 d, int steps) {
    vec2 a = Lines.back().back();
    for (int i = 1; i <= steps; ++i) {
        float t = float(i) / float(steps), s = 1 - t;
        Lines.back().push_back(a * s * s * s + b * (3 * s * s * t) + c * (3 * s * t * t) + d * t * t * t);
    }
}
void VectorPath::Scale(float k) {
    for (auto& line : Lines)
        for (vec2& p : line) p *= k;
}

VectorPath VectorPath::FromPath(std::string_view text) {
    VectorPath out;
    const char* p = text.data();
    const char* end = p + text.size();
    vec2 at{0}, start{0};
    char op = 0;
    auto skip = [&] { while (p < end && (*p == ' ' || *p == ',')) ++p; };
    auto number = [&] {
        skip();
        char* after;
        float v = std::strtof(p, &after);
        if (after == p) throw common::DataError("path: number expected in " + std::string(text));
        p = after;
        return v;
    };
    auto begin = [&](vec2 q) { out.Lines.push_back({q}); out.Closed.push_back(false); at = start = q; };
    auto line = [&](vec2 q) {
        if (out.Lines.empty() || out.Closed.back()) begin(at);
        out.Lines.back().push_back(q);
        at = q;
    };
    while (skip(), p < end) {
        if (std::isalpha(*p)) op = *p++;
        vec2 base = std::islower(op) ? at : vec2(0);
        auto point = [&] { float x = number(), y = number(); return base + vec2(x, y); };
        switch (std::toupper(op)) {
        case 'M': begin(point()); op = std::islower(op) ? 'l' : 'L'; break;
        case 'L': line(point()); break;
        case 'H': line({base.x + number(), at.y}); break;
        case 'V': line({at.x, base.y + number()}); break;
        case 'Q': { vec2 b = point(), c = point(); line(at), out.Curve(b, c, 8), at = c; break; }
        case 'C': { vec2 b = point(), c = point(), d = point(); line(at), out.Curve(b, c, d, 10), at = d; break; }
        case 'Z': out.Closed.back() = true; at = start; op = 0; break;
        case 'O': { // circle: middle and radius
            vec2 c = point(); float r = number();
            begin(c + vec2(r, 0));
            for (int i = 1; i < 40; ++i) line(c + r * vec2(std::cos(i * 0.15708f), std::sin(i * 0.15708f)));
            out.Closed.back() = true;
            break;
        }
        case 'R': { // box: corner, size, corner radius
            vec2 c = point(); float w = number(), h = number(), r = number();
            bool first = true;
            for (int k = 0; k < 4; ++k)
                for (int i = 0; i <= 6; ++i) {
                    float a = (k + i / 6.f) * 1.570796f;
                    vec2 q = c + vec2(k == 0 || k == 3 ? w - r : r, k < 2 ? h - r : r) + r * vec2(std::cos(a), std::sin(a));
                    first ? begin(q) : line(q);
                    first = false;
                }
            out.Closed.back() = true;
            break;
        }
        default: throw common::DataError("path: unknown letter in " + std::string(text));
        }
    }
    return out;
}

Glyph Painter::AddShape(const VectorPath& shape, float range, float stroke, bool font) {
    vec2 low{1e9f}, high{-1e9f};
    std::vector<float> ax, ay, dx, dy, inverse;
    for (size_t k = 0; k < shape.Lines.size(); ++k) {
        auto& line = shape.Lines[k];
        size_t count = stroke > 0 && !shape.Closed[k] ? line.size() - 1 : line.size();
        for (vec2 q : line) low = glm::min(low, q), high = glm::max(high, q);
        for (size_t i = 0; i < count; ++i) {
            vec2 a = line[i], d = line[(i + 1) % line.size()] - a;
            if (d.x == 0 && d.y == 0) continue;
            ax.push_back(a.x), ay.push_back(a.y), dx.push_back(d.x), dy.push_back(d.y), inverse.push_back(1 / glm::dot(d, d));
        }
    }
    Glyph g;
    if (ax.empty()) return g;
    low = glm::floor(low - stroke / 2 - range), high = glm::ceil(high + stroke / 2 + range);
    int width = int(high.x - low.x), height = int(high.y - low.y);
    int left = 0, top = Side;
    for (int x = 0; x + width < Side; x += 4) { // the highest place on the skyline
        int y = *std::max_element(&m_floor[x], &m_floor[x] + width + 1);
        if (y < top) left = x, top = y;
    }
    if (top + height >= Side) throw common::InvalidOperationError("the atlas is full");
    std::fill_n(&m_floor[left], width + 1, top + height + 1);
    int n = int(ax.size());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            float px = low.x + float(x) + 0.5f, py = low.y + float(y) + 0.5f, best = 1e9f;
            int winding = 0;
            for (int i = 0; i < n; ++i) { // plain arithmetic, so that the compiler takes several at once
                float ux = px - ax[i], uy = py - ay[i];
                float t = (ux * dx[i] + uy * dy[i]) * inverse[i];
                t = t < 0 ? 0 : t > 1 ? 1 : t;
                float vx = ux - dx[i] * t, vy = uy - dy[i] * t, d = vx * vx + vy * vy;
                best = d < best ? d : best;
                float side = dx[i] * uy - dy[i] * ux, end = uy - dy[i];
                winding += int(uy >= 0) & int(end < 0) & int(side > 0);
                winding -= int(uy < 0) & int(end >= 0) & int(side < 0);
            }
            float d = std::sqrt(best);
            if (stroke > 0) d -= stroke / 2;
            else if (font ? winding != 0 : winding & 1) d = -d;
            m_pixels[size_t(top + y) * Side + left + x] = uint8_t(glm::clamp(0.5f - d / (2 * range), 0.f, 1.f) * 255 + 0.5f);
        }
    g.Uv = vec4(left, top, left + width, top + height) / float(Side);
    g.Min = low, g.Max = high, g.Range = 2 * range;
    m_used += size_t(width) * height;
    m_low = std::min(m_low, top), m_high = std::max(m_high, top + height);
    return g;
}

static vec4 Four(const common::JsonValue& v) {
    if (v.IsNumber()) return vec4(float(v.AsDouble()));
    vec4 r{0};
    for (size_t i = 0; i < 4; ++i) r[int(i)] = float(v.AsList()[i].AsDouble());
    return r;
}

void Painter::LoadSprites(const std::string& file) {
    auto doc = common::JsonDocument::Load(file);
    auto& root = doc.Root();
    if (auto* palette = root.Find("Palette"))
        for (auto& c : *palette) s_palette[std::string(c.Name())] = Color::Parse(c.AsText());
    auto colors = [](const common::JsonValue& v, Color& top, Color& bottom) {
        if (v.IsList()) top = Color::Parse(v[0].AsText()), bottom = Color::Parse(v[1].AsText());
        else top = bottom = Color::Parse(v.AsText());
    };
    if (auto* boxes = root.Find("Boxes"))
        for (auto& box : *boxes) {
            Sprite sprite;
            for (auto& part : box) {
                SpriteLayer layer;
                for (auto& v : part) {
                    auto n = v.Name();
                    if (n == "Inset") layer.Inset = Four(v);
                    else if (n == "Radius") layer.Radius = Four(v);
                    else if (n == "Cut") layer.Radius = -Four(v);
                    else if (n == "Skew") layer.Skew = float(v.AsDouble());
                    else if (n == "Soft") layer.Soft = float(v.AsDouble());
                    else if (n == "Border") layer.Border = float(v.AsDouble());
                    else if (n == "Stripes") layer.Period = float(v.AsDouble()), layer.Kind = 3;
                    else if (n == "Fill") colors(v, layer.Top, layer.Bottom);
                    else if (n == "Edge") layer.Edge = Color::Parse(v.AsText());
                    else if (n == "Glow") layer.Glow = v.AsBool();
                    else if (n == "Tint") layer.Tint = v.AsBool();
                    else v.Fail("unknown field of a box");
                }
                sprite.Layers.push_back(layer);
            }
            m_sprites[std::string(box.Name())] = std::move(sprite);
        }
    if (auto* icons = root.Find("Icons"))
        for (auto& icon : *icons) { // "Name": [[colour, path, stroke?], ...], first entry may be the size [w, h]
            Sprite sprite;
            sprite.Size = {64, 64};
            sprite.IsIcon = true;
            for (auto& part : icon) {
                if (part[0].IsNumber()) {
                    sprite.Size = {float(part[0].AsDouble()), float(part[1].AsDouble())};
                    continue;
                }
                float stroke = part.Count() > 2 ? float(part[2].AsDouble()) : 0;
                SpriteLayer layer;
                layer.Kind = 1;
                auto color = part[0].AsText();
                layer.Tint = !color.starts_with('!'); // "!": keeps its colour whatever the tint
                if (!layer.Tint) color.remove_prefix(1);
                layer.Top = layer.Bottom = Color::Parse(color);
                layer.Shape = AddShape(VectorPath::FromPath(part[1].AsText()), 6, stroke);
                sprite.Layers.push_back(layer);
            }
            m_sprites[std::string(icon.Name())] = std::move(sprite);
        }
}

const Sprite* Painter::FindSprite(std::string_view name) const {
    auto found = m_sprites.find(std::string(name));
    if (found == m_sprites.end()) throw common::DataError("no sprite named " + std::string(name));
    return &found->second;
}

void Painter::Draw(const Sprite& sprite, const Frame2& at, vec2 size, Color tint, float alpha, const Clip& clip,
                   float amount, Fill method, float outline, Color outlineColor) {
    if (outline > 0) { // a rim around all layers together, under them
        Color rim = outlineColor.Faded(alpha);
        for (auto& layer : sprite.Layers) {
            if (layer.Kind != 1) continue;
            vec2 scale = size / sprite.Size, low = layer.Shape.Min * scale, high = layer.Shape.Max * scale;
            vec2 center = at.At({(low.x + high.x) / 2 - size.x / 2, size.y / 2 - (low.y + high.y) / 2});
            Push({{at.X.x, at.X.y, at.Y.x, at.Y.y},
                               {center.x, center.y, (high.x - low.x) / 2, (high.y - low.y) / 2},
                               layer.Shape.Uv,
                               {clip.Center.x, clip.Center.y, clip.Half.x, clip.Half.y},
                               {1, layer.Shape.Range * std::min(scale.x, scale.y), outline, 0},
                               {1, 0, clip.Radius, 0},
                               rim, rim, rim});
        }
    }
    for (auto& layer : sprite.Layers) {
        Quad q;
        vec2 middle{0}, half = size * 0.5f;
        float border = layer.Border;
        if (layer.Kind == 1) {
            vec2 scale = size / sprite.Size;
            vec2 low = layer.Shape.Min * scale, high = layer.Shape.Max * scale;
            middle = vec2((low.x + high.x) / 2 - size.x / 2, size.y / 2 - (low.y + high.y) / 2);
            half = (high - low) * 0.5f;
            q.Uv = layer.Shape.Uv;
            q.More = {1, layer.Shape.Range * std::min(scale.x, scale.y), border, 0};
        } else {
            middle = vec2(layer.Inset.x - layer.Inset.z, layer.Inset.w - layer.Inset.y) * 0.5f;
            half -= vec2(layer.Inset.x + layer.Inset.z, layer.Inset.y + layer.Inset.w) * 0.5f;
            if (half.x <= 0 || half.y <= 0) continue;
            float most = std::min(half.x, half.y);
            q.Uv = glm::clamp(layer.Radius, -most, most);
            q.More = {float(layer.Kind), layer.Period, border, layer.Skew};
        }
        if (layer.Glow) q.More.x += 4;
        vec2 center = at.At(middle);
        q.Axes = {at.X.x, at.X.y, at.Y.x, at.Y.y};
        q.Box = {center.x, center.y, half.x, half.y};
        q.ClipBox = {clip.Center.x, clip.Center.y, clip.Half.x, clip.Half.y};
        q.Fx = {glm::clamp(amount, 0.f, 1.f), float(method), clip.Radius, layer.Soft};
        q.Top = (layer.Tint ? layer.Top * tint : layer.Top).Faded(alpha);
        q.Bottom = (layer.Tint ? layer.Bottom * tint : layer.Bottom).Faded(alpha);
        q.Border = layer.Edge.Faded(alpha);
        Push(q);
    }
}

void Painter::DrawPicture(const std::string& name, vec4 uv, float radius, const Frame2& at, vec2 size, Color tint, float alpha,
                          const Clip& clip) {
    GLuint texture = m_pictures.at(name);
    if (m_runs.back().Picture && m_runs.back().Picture != texture) m_runs.push_back({0, m_quads.size()});
    m_runs.back().Picture = texture;
    Color color = tint.Faded(alpha);
    Push({{at.X.x, at.X.y, at.Y.x, at.Y.y}, {at.Center.x, at.Center.y, size.x / 2, size.y / 2}, uv,
                       {clip.Center.x, clip.Center.y, clip.Half.x, clip.Half.y}, {2, radius, 0, 0}, {1, 0, clip.Radius, 0},
                       color, color, {0, 0, 0, 0}});
}

// ---- the one shader ----
static const char* VertexText = R"(#version 300 es
layout(location=0) in vec4 aAxes; layout(location=1) in vec4 aBox; layout(location=2) in vec4 aUv;
layout(location=3) in vec4 aClip; layout(location=4) in vec4 aMore; layout(location=5) in vec4 aFx;
layout(location=6) in vec4 aTop; layout(location=7) in vec4 aBottom; layout(location=8) in vec4 aBorder;
uniform vec4 uView;
out vec2 vP; out vec2 vUv; out vec2 vWorld;
flat out vec4 vBox; flat out vec4 vRadius; flat out vec4 vClip; flat out vec4 vMore; flat out vec4 vFx;
out vec4 vFill; flat out vec4 vBorder;
void main() {
    vec2 c = vec2(float(gl_VertexID & 1), float(gl_VertexID >> 1)) * 2.0 - 1.0;
    bool glyph = mod(aMore.x, 4.0) == 1.0;
    vec2 grow = glyph ? vec2(0) : vec2(aFx.w + 1.0);
    vec2 p = c * (aBox.zw + grow);
    vP = p;
    vUv = mix(aUv.xw, aUv.zy, c * (aBox.zw + grow) / aBox.zw * 0.5 + 0.5);
    vec2 s = vec2(p.x + aMore.w * p.y, p.y);
    vWorld = aBox.xy + aAxes.xy * s.x + aAxes.zw * s.y;
    vBox = aBox; vRadius = aUv; vClip = aClip; vMore = aMore; vFx = aFx; vBorder = aBorder;
    vFill = mix(aBottom, aTop, p.y / aBox.w * 0.5 + 0.5);
    gl_Position = vec4(vWorld * uView.xy + uView.zw, 0.0, 1.0);
}
)";
static const char* FragmentText = R"(#version 300 es
precision highp float;
in vec2 vP; in vec2 vUv; in vec2 vWorld;
flat in vec4 vBox; flat in vec4 vRadius; flat in vec4 vClip; flat in vec4 vMore; flat in vec4 vFx;
in vec4 vFill; flat in vec4 vBorder;
uniform sampler2D uAtlas; uniform sampler2D uPicture;
out vec4 oColor;
float Box(vec2 p, vec2 b, float r) {
    vec2 q = abs(p) - b;
    if (r < 0.0) return max(max(q.x, q.y), (q.x + q.y - r) * 0.7071);
    q += r;
    return min(max(q.x, q.y), 0.0) + length(max(q, 0.0)) - r;
}
void main() {
    vec2 half_ = vBox.zw;
    float px = max(length(fwidth(vP)) * 0.7071, 1e-4);
    float kind = mod(vMore.x, 4.0), d;
    if (kind == 1.0) d = (0.5 - texture(uAtlas, vUv).r) * vMore.y;
    else {
        float r = kind == 2.0 ? vMore.y : vP.x > 0.0 ? (vP.y > 0.0 ? vRadius.y : vRadius.z) : (vP.y > 0.0 ? vRadius.x : vRadius.w);
        d = Box(vP, half_, r) + vMore.z;
    }
    vec4 color = vFill;
    if (kind == 2.0) color *= vec4(texture(uPicture, vUv).rgb, 1.0);
    float a;
    if (vFx.w > 0.0) { a = clamp(0.5 - d / (2.0 * vFx.w), 0.0, 1.0); a = a * a * (3.0 - 2.0 * a); }
    else a = clamp(0.5 - d / px, 0.0, 1.0);
    if (vMore.z > 0.0) {
        float outer = clamp(0.5 - (d - vMore.z) / px, 0.0, 1.0);
        float fa = color.a * a, ba = vBorder.a * outer * (1.0 - a);
        color = vec4((color.rgb * fa + vBorder.rgb * ba) / max(fa + ba, 1e-4), fa + ba);
        a = 1.0;
    }
    if (kind == 3.0) {
        float w = vMore.y, s = abs(fract((vWorld.x - vWorld.y) / w) - 0.5) * w;
        a *= clamp(0.5 - (s - w * 0.25) / px, 0.0, 1.0);
    }
    vec2 t = vP / half_ * 0.5 + 0.5;
    if (vFx.y == 1.0) a *= clamp((vFx.x - t.x) * 2.0 * half_.x / px + 0.5, 0.0, 1.0);
    else if (vFx.y == 2.0) a *= clamp((vFx.x - t.y) * 2.0 * half_.y / px + 0.5, 0.0, 1.0);
    else if (vFx.y == 4.0) a *= clamp((vFx.x - 1.0 + t.x) * 2.0 * half_.x / px + 0.5, 0.0, 1.0);
    else if (vFx.y == 3.0 && vFx.x < 1.0) {
        float turn = fract(atan(vP.x, vP.y) / 6.2831853);
        a *= clamp((vFx.x - turn) * 6.2831853 * length(vP) / px + 0.5, 0.0, 1.0);
    }
    a *= clamp(0.5 - Box(vWorld - vClip.xy, vClip.zw, vFx.z) / px, 0.0, 1.0);
    a *= color.a;
    float noise = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))) - 0.5;
    oColor = vec4(color.rgb * a, vMore.x >= 4.0 ? 0.0 : a);
}
)";

GLuint MakeProgram(const char* vertex, const char* fragment) {
    GLuint program = glCreateProgram();
    for (auto [type, text] : {std::pair(GL_VERTEX_SHADER, vertex), std::pair(GL_FRAGMENT_SHADER, fragment)}) {
        GLuint shader = glCreateShader(type);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        GLint ok;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &ok);
        if (!ok) {
            char log[4000];
            glGetShaderInfoLog(shader, sizeof log, nullptr, log);
            throw common::DataError(log);
        }
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

void Painter::Init() {
    m_program = MakeProgram(VertexText, FragmentText);
    m_view = glGetUniformLocation(m_program, "uView");
    glUseProgram(m_program);
    glUniform1i(glGetUniformLocation(m_program, "uPicture"), 1);
    glGenTextures(1, &m_atlas);
    glBindTexture(GL_TEXTURE_2D, m_atlas);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_R8, Side, Side);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    m_pixels.resize(Side * Side);
    glGenBuffers(1, &m_buffer);
    glGenVertexArrays(1, &m_vao);
    glBindVertexArray(m_vao);
    glBindBuffer(GL_ARRAY_BUFFER, m_buffer);
    Attributes(0);
}

void Painter::Attributes(size_t first) {
    for (int i = 0; i < 9; ++i) {
        size_t at = first * sizeof(Quad) + (i < 6 ? i * 16 : 96 + (i - 6) * 4);
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, 4, i < 6 ? GL_FLOAT : GL_UNSIGNED_BYTE, i >= 6, sizeof(Quad), (void*)at);
        glVertexAttribDivisor(i, 1);
    }
}

bool Painter::Flush(vec2 canvas) {
    bool changed = m_quads.size() != m_sent.size() || std::memcmp(m_quads.data(), m_sent.data(), m_quads.size() * sizeof(Quad));
    if (changed) m_sent = m_quads;
    glUseProgram(m_program);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, m_atlas);
    if (m_low < m_high) {
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, m_low, Side, m_high - m_low, GL_RED, GL_UNSIGNED_BYTE, &m_pixels[size_t(m_low) * Side]);
        m_low = Side, m_high = 0;
    }
    glBindVertexArray(m_vao);
    if (changed) {
        glBindBuffer(GL_ARRAY_BUFFER, m_buffer);
        glBufferData(GL_ARRAY_BUFFER, m_quads.size() * sizeof(Quad), m_quads.data(), GL_STREAM_DRAW);
    }
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glUniform4f(m_view, 2 / canvas.x, 2 / canvas.y, 0, 0); // the canvas's middle is (0, 0), y goes up
    for (size_t i = 0; i < m_runs.size(); ++i) {
        size_t end = i + 1 < m_runs.size() ? m_runs[i + 1].First : m_quads.size();
        if (m_runs.size() > 1) glBindBuffer(GL_ARRAY_BUFFER, m_buffer), Attributes(m_runs[i].First);
        if (m_runs[i].Picture) glActiveTexture(GL_TEXTURE1), glBindTexture(GL_TEXTURE_2D, m_runs[i].Picture);
        glDrawArraysInstanced(GL_TRIANGLE_STRIP, 0, 4, GLsizei(end - m_runs[i].First));
    }
    return changed;
}
} // namespace engine
